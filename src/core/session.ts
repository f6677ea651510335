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
let meetingToken = '';
let isMeetingTokenRejected = false;
let tellUser = async () => {};
let telling = false;

/** Who speaks to the service. */
export const session = {
  /** The token of the own member during a meeting, otherwise empty. Requests have it instead of the sign-in's token. */
  get meetingToken(): string {
    return meetingToken;
  },
  set meetingToken(token: string) {
    meetingToken = token;
    isMeetingTokenRejected = false;
  },
  /** The service has rejected this meeting token, so requests have the sign-in's token from now on. */
  rejectMeetingToken(token: string) {
    if (token === meetingToken) isMeetingTokenRejected = true;
  },
  /** The host says that the sign-in is over; the home page deals with it as soon as it is in sight. */
  isPushTokenExpired: signal(false),

  get token(): string {
    return (!isMeetingTokenRejected && meetingToken) || userDefault.sessionid.value || '';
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
