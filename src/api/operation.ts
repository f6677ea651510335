import { anySignal, unlessAborted } from '../core/abortSignals';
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
  UNREADABLE,
  WRONG_INPUT,
} from './failures';
import {
  anyList,
  isObject,
  type JsonObject,
  type Kind,
  listOf,
  object,
  text,
  Unreadable,
} from './records/record';
import { noteFailure, type Reply, type Request, send } from './transport';

/** Who writes something hears of it this long after the reply came. */
export const WRITE_REPLY_DELAY = 500;

const LOGOUT_CODES: unknown[] = [711100, 711200, 711300];

/** The service's reply; some operations find more beside these fields. */
export interface Envelope {
  result: number;
  msg?: string;
  data?: unknown;
  [field: string]: unknown;
}

export type Outcome<T> = Result<T, HttpErrorModel>;

interface Rules<Args, T> {
  /** Refuses inputs before anything is sent. */
  check?: (args: Args) => HttpErrorModel | undefined;
  /** Takes the value from a reply with result 0. */
  read?: (reply: Envelope) => T;
  /** Written on the way between the rooms of a meeting, or for a new token: nobody waits longer than for the reply. */
  isHurried?: boolean;
}

/** Thrown by a reader that knows why a reply has no value. */
export class ReplyError extends Error {
  constructor(readonly failure: HttpErrorModel) {
    super(failure.msg);
  }
}

const isEmpty = (value: unknown) =>
  value === undefined || value === null || (value as unknown[]).length === 0;

/** Without one of these inputs nothing is sent, and the answer is `failure`. */
export const needs =
  <Key extends string>(failure: HttpErrorModel, ...keys: Key[]) =>
  (args: { [key in Key]: unknown }) =>
    keys.some((key) => isEmpty(args[key])) ? failure : undefined;

/** Reads the first element of `data`. */
export const first =
  <T>(kind: Kind<T>, whenNone = UNREADABLE) =>
  ({ data }: Envelope): T => {
    const rows = anyList.read(data ?? []);
    if (!rows.length) throw new ReplyError(whenNone);
    return kind.read(rows[0]);
  };

/** Reads one text of the first element of `data`. */
export const firstText =
  (key: string, whenNone = UNREADABLE) =>
  (reply: Envelope): string => {
    const row = first(object, whenNone)(reply);
    if (!(key in row)) throw new ReplyError(whenNone);
    return text.read(row[key]);
  };

/** Reads every element of `data`; `whenNone` stands for a reply without any. */
export const rows =
  <T>(kind: Kind<T>, whenNone?: []) =>
  ({ data }: Envelope): T[] =>
    listOf(kind).read(data ?? whenNone);

const hasArrived = ({ status }: Reply) => status >= 200 && status < 300;

/** The session is over, by the status or by a code that the reply has somewhere. */
export function saysLogout(reply: Reply): boolean {
  if (reply.status === 401) return true;
  if (!isObject(reply.body)) return false;
  return hasArrived(reply)
    ? LOGOUT_CODES.includes(reply.body.result)
    : Object.values(reply.body).some((value) => LOGOUT_CODES.includes(value));
}

function refusal({ result, msg, data }: JsonObject): HttpErrorModel {
  const [detail] = Array.isArray(data) ? data : [];
  return {
    result: String(result ?? ''),
    msg: String(msg ?? '')
      .split('|')
      .pop()!,
    ...(isObject(detail) && { data: detail }),
  };
}

/** The value of a reply, or the refusal that it is. */
export function parseReply<T>(body: unknown, read: (reply: Envelope) => T): Outcome<T> {
  try {
    const reply = object.read(body) as Envelope;
    return reply.result === 0 ? ok(read(reply)) : failed(refusal(reply));
  } catch (error) {
    if (error instanceof ReplyError) return failed(error.failure);
    if (error instanceof Unreadable) return failed(UNREADABLE);
    throw error;
  }
}

function noted<T>(asked: Request, outcome: Outcome<T>): Outcome<T> {
  if (!outcome.ok) noteFailure(asked, outcome.error.result);
  return outcome;
}

/** Renews an expired sign-in. `account`, which depends on this module, sets it. */
let renew: () => Promise<Outcome<unknown>> = async () => ok(undefined);
export function setRenewal(renewal: typeof renew) {
  renew = renewal;
}

/** Changes with each renewal, even if the token stays the same. */
const renewed = () => `${userDefault.sessionid.value} ${userDefault.userExpireat.value}`;

/** Sends under the session of `abortSignal` and answers the reply's body. */
async function exchange(
  request: Request,
  abortSignal: AbortSignal,
  saysExpired: (reply: Reply) => boolean,
  wanted?: AbortSignal,
): Promise<Outcome<unknown>> {
  if (!request.path) return failed(WRONG_INPUT);
  const { token, meetingToken } = session;
  const before = renewed();
  const reply = await send(request, wanted ? anySignal(abortSignal, wanted) : abortSignal);
  const signIn = userDefault.sessionid.value ?? '';
  const isOfMember = !request.token && meetingToken && meetingToken !== signIn;
  if (reply && isOfMember && saysExpired(reply)) {
    // perhaps only their place in the meeting has ended: from now on they ask as who has signed in
    if (session.meetingToken === meetingToken) session.meetingToken = signIn;
    return exchange(request, abortSignal, saysExpired, wanted);
  }
  if (reply && token && !request.isFinal && saysExpired(reply)) {
    const done = await unlessAborted(abortSignal, renew());
    // a busy service or a lost response must not sign the user out
    if (done?.ok === false && isRetryable(done.error)) return done;
    const again = { ...request, isFinal: true, token: request.token && userDefault.sessionid.value };
    if (renewed() !== before && !abortSignal.aborted)
      return exchange(again, abortSignal, saysExpired, wanted);
  }
  // without a token nothing can expire, and one that was replaced says nothing about the one in use
  if (reply && token && token === session.token && saysExpired(reply)) sessionExpired();
  if (abortSignal.aborted) return failed(SESSION_EXPIRED);
  if (reply?.status === 413) return failed(TOO_LONG);
  return reply && hasArrived(reply) ? ok(reply.body) : failed(NO_CONNECTION);
}

/**
 * An operation of the service: what is sent for given arguments, and what is read from the reply. When the
 * session has expired it never answers: the user is asked to sign in again instead. What is no longer `wanted` is given
 * up.
 */
export function operation<Args = void, T = Envelope>(
  request: (args: Args) => Request,
  { check, read = (reply) => reply as T, isHurried }: Rules<NoInfer<Args>, T> = {},
): (args: Args, wanted?: AbortSignal) => Promise<Outcome<T>> {
  return async (args, wanted) => {
    const refused = check?.(args);
    if (refused) return failed(refused);
    const { signal } = session;
    const asked = request(args);
    const reply = await exchange(asked, signal, saysLogout, wanted);
    if (reply.ok && asked.method !== 'GET' && !isHurried)
      await clock.sleep(clock.pause(WRITE_REPLY_DELAY), signal);
    if (signal.aborted) return new Promise(() => {});
    return reply.ok ? noted(asked, parseReply(reply.value, read)) : reply;
  };
}

/**
 * An operation whose reply is passed on as it came, whatever its result code. It always answers, also when the
 * session has expired.
 */
export function rawOperation<Args, T = unknown>(
  request: (args: Args) => Request,
  read: (body: unknown) => Outcome<T> = (body) => ok(body as T),
  saysExpired = ({ status }: Reply) => status === 401,
): (args: Args) => Promise<Outcome<T>> {
  return async (args) => {
    const asked = request(args);
    const reply = await exchange(asked, session.signal, saysExpired);
    return reply.ok ? noted(asked, read(reply.value)) : reply;
  };
}
