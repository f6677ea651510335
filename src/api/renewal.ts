import { AppConfig } from '../core/AppConfig';
import { anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';
import { fromWire, toWire } from '../core/dates';
import { failed, ok, type Result } from '../core/result';
import { session, sessionExpired } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { type HttpErrorModel, NO_CONNECTION, SESSION_EXPIRED } from './failures';
import { anyValue, record, required, string } from './records/record';
import { firstItem, hasSucceeded, isTokenRejected, parseReply } from './reply';
import { put, send } from './transport';

/** The sign-in token is renewed when it has expired or expires within this time. */
const MARGIN_MS = 48;
const MIN_CHECK_INTERVAL_MS = 5000;
/** Timers stop while the device sleeps, so the expiry is compared with the clock at least this often. */
const MAX_CHECK_INTERVAL_MS = 60_000;

type Renewed = Result<void, HttpErrorModel>;

/** `activitytimeout` is the number of seconds for which the token is valid. */
const Renewal = record({ token: required(string), activitytimeout: anyValue });

/** The renewal in progress, and the signal of the session that it belongs to. */
let renewal: { of: AbortSignal; done: Promise<Renewed> } | undefined;

/** Renews the sign-in token. Requests that need it at the same time share one renewal. */
export function renewSignIn(): Promise<Renewed> {
  const { signal } = session;
  if (renewal?.of !== signal) {
    const done = renew(signal).finally(() => {
      if (renewal?.of === signal) renewal = undefined;
    });
    renewal = { of: signal, done };
  }
  return renewal.done;
}

async function renew(signedIn: AbortSignal): Promise<Renewed> {
  const query = { device: AppConfig.clientKind, token: userDefault.sessionid.value };
  const request = { ...put('/sso/v1/auth/token/refresh/', undefined, query), isAsUser: true };
  const reply = await send(request, signedIn);
  if (signedIn.aborted) return failed(SESSION_EXPIRED);
  if (reply && isTokenRejected(reply)) {
    void sessionExpired();
    return failed(SESSION_EXPIRED);
  }
  if (!reply || !hasSucceeded(reply)) return failed(NO_CONNECTION);
  const renewed = parseReply(reply.body, firstItem(Renewal));
  if (!renewed.ok) return renewed;
  const { token, activitytimeout } = renewed.value;
  userDefault.sessionid.value = token;
  const seconds = Number(activitytimeout);
  // without an expiry, the token is renewed when the service rejects it
  userDefault.userExpireat.value = seconds > 0 ? toWire(new Date(clock.now() + seconds * 1000)) : '';
  return ok(undefined);
}

const timeLeft = () => {
  const expiry = fromWire(userDefault.userExpireat.value);
  return expiry ? expiry.getTime() - clock.now() : Number.POSITIVE_INFINITY;
};

/** Renews the sign-in token if it has expired by the device's clock. */
export async function updateSession(): Promise<Renewed> {
  return timeLeft() > MARGIN_MS ? ok(undefined) : renewSignIn();
}

/** Renews the sign-in token whenever it expires, because the push channel and avatars need a valid token as well. */
export async function keepSignedIn(abortSignal: AbortSignal) {
  const signedIn = anySignal(abortSignal, session.signal);
  const untilNextCheck = () => Math.min(Math.max(timeLeft(), MIN_CHECK_INTERVAL_MS), MAX_CHECK_INTERVAL_MS);
  while (await clock.sleep(untilNextCheck(), signedIn)) await updateSession();
}
