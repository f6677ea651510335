import { clock } from '../core/clock';
import { failed, ok, type Result } from '../core/result';
import { session, sessionExpired } from '../core/session';
import { userDefault } from '../core/UserDefault';
import {
  type HttpErrorModel,
  isRetryable,
  NO_CONNECTION,
  SESSION_EXPIRED,
  TOO_LONG,
  WRONG_INPUT,
} from './failures';
import { renewSignIn } from './renewal';
import { type Envelope, hasSucceeded, isTokenRejected, parseReply } from './reply';
import { logFailure, type Reply, type Request, send, tokenOf } from './transport';

/**
 * The result of a successful POST, PUT or DELETE is delayed by this time. By then, the push message about the change has
 * usually arrived.
 */
export const WRITE_RESULT_DELAY_MS = 500;

export type Outcome<T> = Result<T, HttpErrorModel>;

interface Rules<Args, T> {
  /** Returns an error for invalid arguments. Then nothing is sent. */
  check?: (args: Args) => HttpErrorModel | undefined;
  /** Reads the value from a response with result 0. */
  read?: (reply: Envelope) => T;
  /** Skips `WRITE_RESULT_DELAY_MS`, for example while the user is moved to another room. */
  isHurried?: boolean;
}

const isEmpty = (value: unknown) =>
  value === undefined || value === null || (value as unknown[]).length === 0;

/** A `check` that returns `failure` if one of these arguments is missing or empty. */
export const requireArguments =
  <Key extends string>(failure: HttpErrorModel, ...keys: Key[]) =>
  (args: { [key in Key]: unknown }) =>
    keys.some((key) => isEmpty(args[key])) ? failure : undefined;

function logIfFailed<T>(request: Request, outcome: Outcome<T>): Outcome<T> {
  if (!outcome.ok) logFailure(request, outcome.error.result);
  return outcome;
}

function bodyOf(reply: Reply | undefined): Outcome<unknown> {
  if (reply?.status === 413) return failed(TOO_LONG);
  return reply && hasSucceeded(reply) ? ok(reply.body) : failed(NO_CONNECTION);
}

/**
 * Sends a request and returns the body of the response. If the service rejects the meeting token, the request is
 * repeated with the sign-in token. If the service rejects the sign-in token, this is renewed once, and the request
 * repeated. After another rejection, the user has to sign in.
 */
async function sendWithValidToken(
  request: Request,
  signedIn: AbortSignal,
  isRejected: (reply: Reply) => boolean,
  abortSignal?: AbortSignal,
): Promise<Outcome<unknown>> {
  if (!request.path) return failed(WRONG_INPUT);
  let isRenewed = false;
  for (;;) {
    const token = tokenOf(request);
    const signInToken = userDefault.sessionid.value;
    const reply = await send(request, signedIn, abortSignal);
    if (signedIn.aborted) return failed(SESSION_EXPIRED);
    if (!reply || !token || !isRejected(reply)) return bodyOf(reply);
    if (token !== signInToken) session.rejectMeetingToken(token);
    else if (isRenewed) return endSession();
    else {
      // another request may have renewed the token in the meantime
      const renewed = token === userDefault.sessionid.value ? await renewSignIn() : ok(undefined);
      if (signedIn.aborted) return failed(SESSION_EXPIRED);
      if (!renewed.ok) return isRetryable(renewed.error) ? renewed : endSession();
      isRenewed = true;
    }
  }
}

function endSession(): Outcome<never> {
  void sessionExpired();
  return failed(SESSION_EXPIRED);
}

/**
 * Defines an operation of the service. `requestOf` creates the request from the arguments, and `read` returns the value
 * of the response. If the session has expired, the operation never returns, and the user is asked to sign in again.
 * Aborting `abortSignal` cancels the request.
 */
export function operation<Args = void, T = Envelope>(
  requestOf: (args: Args) => Request,
  { check, read = (reply) => reply as T, isHurried }: Rules<NoInfer<Args>, T> = {},
): (args: Args, abortSignal?: AbortSignal) => Promise<Outcome<T>> {
  return async (args, abortSignal) => {
    const invalid = check?.(args);
    if (invalid) return failed(invalid);
    const { signal } = session;
    const request = requestOf(args);
    const body = await sendWithValidToken(request, signal, isTokenRejected, abortSignal);
    if (body.ok && request.method !== 'GET' && !isHurried)
      await clock.sleep(clock.pause(WRITE_RESULT_DELAY_MS), signal);
    if (signal.aborted) return new Promise(() => {});
    return body.ok ? logIfFailed(request, parseReply(body.value, read)) : body;
  };
}

/**
 * Defines an operation that returns the body of the response unchanged, whatever its result code is. It always returns,
 * even if the session has expired.
 */
export function rawOperation<Args, T = unknown>(
  requestOf: (args: Args) => Request,
  read: (body: unknown) => Outcome<T> = (body) => ok(body as T),
  isRejected = ({ status }: Reply) => status === 401,
): (args: Args) => Promise<Outcome<T>> {
  return async (args) => {
    const request = requestOf(args);
    const body = await sendWithValidToken(request, session.signal, isRejected);
    return body.ok ? logIfFailed(request, read(body.value)) : body;
  };
}
