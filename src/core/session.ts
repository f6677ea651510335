import { signal } from '@preact/signals';
import { EventBus } from './EventBus';
import { userDefault } from './UserDefault';

declare module './EventBus' {
  interface AppEvents {
    /** The service has rejected the sign-in. Everything that needs one ends. */
    sessionExpired: undefined;
  }
}

let abortController = new AbortController();
let meetingToken = '';
let isMeetingTokenRejected = false;
let askToSignIn = async () => {};
let isAsking = false;

/** The sign-in of the user. */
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
  /** The host app has reported that the sign-in is over. The home page then asks the user to sign in again. */
  isPushTokenExpired: signal(false),

  get token(): string {
    return (!isMeetingTokenRejected && meetingToken) || userDefault.sessionid.value || '';
  },

  /** Aborted when the current sign-in ends. */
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

/** Called when the service has rejected the sign-in. */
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
