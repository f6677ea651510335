import { signal } from '@preact/signals';
import { EventBus } from './EventBus';
import { userDefault } from './UserDefault';

declare module './EventBus' {
  interface AppEvents {
    /** The service has rejected the sign-in token. Everything that needs a signed-in user ends. */
    sessionExpired: undefined;
  }
}

let abortController = new AbortController();
let meetingToken = '';
let isMeetingTokenRejected = false;
let askToSignIn = async () => {};
let isAsking = false;

/** The user's session, from signing in to signing out. */
export const session = {
  /**
   * During a meeting, the token of the user's member, otherwise empty. Requests use it instead of the sign-in token.
   */
  get meetingToken(): string {
    return meetingToken;
  },
  set meetingToken(token: string) {
    meetingToken = token;
    isMeetingTokenRejected = false;
  },
  /** Called when the service has rejected a meeting token. From then on, requests use the sign-in token. */
  rejectMeetingToken(token: string) {
    if (token === meetingToken) isMeetingTokenRejected = true;
  },
  /** The host app has reported that the user was signed out. The home page then asks the user to sign in again. */
  isPushTokenExpired: signal(false),

  get token(): string {
    return (!isMeetingTokenRejected && meetingToken) || userDefault.sessionid.value || '';
  },

  /** Aborted when the user signs out or the session expires. */
  get signal(): AbortSignal {
    return abortController.signal;
  },

  /** Clears the user's settings, and ignores the responses to all running requests. */
  signOut(clearSettings = () => userDefault.loginOut()) {
    ignoreResponses();
    session.meetingToken = '';
    session.isPushTokenExpired.value = false;
    clearSettings();
  },

  /** Sets the function that asks the user to sign in again. It runs once, even if several requests were rejected. */
  onExpired(ask: () => Promise<void>) {
    askToSignIn = ask;
  },
};

function ignoreResponses() {
  abortController.abort();
  abortController = new AbortController();
}

/** Ends the session after the service has rejected the sign-in token, and asks the user to sign in again. */
export async function sessionExpired() {
  ignoreResponses();
  EventBus.emit('sessionExpired');
  if (isAsking) return;
  isAsking = true;
  try {
    await askToSignIn();
  } finally {
    isAsking = false;
  }
}
