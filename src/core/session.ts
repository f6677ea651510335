import { signal } from '@preact/signals';
import { EventBus } from './EventBus';
import { userDefault } from './UserDefault';

declare module './EventBus' {
  interface AppEvents {
    /** The service accepts the sign-in no more: whatever lives by it closes. */
    sessionExpired: undefined;
  }
}

let requests = new AbortController();
let tellUser = async () => {};
let telling = false;

/** Who speaks to the service. */
export const session = {
  /** The own member's token during a meeting; it goes before the session's. */
  meetingToken: '',
  /** The host says that the sign-in is over; the home page deals with it as soon as it is in sight. */
  isPushTokenExpired: signal(false),

  get token(): string {
    return session.meetingToken || userDefault.sessionid.value || '';
  },

  /** Ends with the sign-in under which it was read. */
  get signal(): AbortSignal {
    return requests.signal;
  },

  /** Forgets who is signed in. What was asked of the service under this sign-in is not heard any more. */
  signOut(forget = () => userDefault.loginOut()) {
    endRequests();
    session.meetingToken = '';
    session.isPushTokenExpired.value = false;
    forget();
  },

  /** `tell` asks the user to sign in again, one time however many requests were refused. */
  onExpired(tell: () => Promise<void>) {
    tellUser = tell;
  },
};

function endRequests() {
  requests.abort();
  requests = new AbortController();
}

/** The one end of a session that the service accepts no more. */
export async function sessionExpired() {
  endRequests();
  EventBus.emit('sessionExpired');
  if (telling) return;
  telling = true;
  try {
    await tellUser();
  } finally {
    telling = false;
  }
}
