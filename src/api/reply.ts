import { failed, ok, type Result } from '../core/result';
import { type HttpErrorModel, UNREADABLE } from './failures';
import {
  anyArray,
  InvalidValueError,
  isObject,
  type JsonObject,
  listOf,
  object,
  type Schema,
  string,
} from './records/record';
import type { Reply } from './transport';

const LOGOUT_CODES: unknown[] = [711100, 711200, 711300];

/** The JSON object of a response. Some operations have further fields. */
export interface Envelope {
  result: number;
  msg?: string;
  data?: unknown;
  [field: string]: unknown;
}

/** Thrown while a response is parsed, if it is known why the value is missing. `failure` says why. */
export class ReplyError extends Error {
  constructor(readonly failure: HttpErrorModel) {
    super(failure.msg);
  }
}

/** Reads the first element of `data`. Fails with `whenNone` if there is none. */
export const firstItem =
  <T>(schema: Schema<T>, whenNone = UNREADABLE) =>
  ({ data }: Envelope): T => {
    const rows = anyArray.read(data ?? []);
    if (!rows.length) throw new ReplyError(whenNone);
    return schema.read(rows[0]);
  };

/** Reads one string of the first element of `data`. */
export const firstItemString =
  (key: string, whenNone = UNREADABLE) =>
  (reply: Envelope): string => {
    const row = firstItem(object, whenNone)(reply);
    if (!(key in row)) throw new ReplyError(whenNone);
    return string.read(row[key]);
  };

/** Reads every element of `data`. Some services leave it out, or send null, if there is none. */
export const allItems =
  <T>(schema: Schema<T>) =>
  ({ data }: Envelope): T[] =>
    listOf(schema).read(data ?? []);

export const hasSucceeded = ({ status }: Reply) => status >= 200 && status < 300;

/** Whether the service has rejected the token, with the status 401 or with a logout code. */
export function isTokenRejected(reply: Reply): boolean {
  if (reply.status === 401) return true;
  if (!isObject(reply.body)) return false;
  return hasSucceeded(reply)
    ? LOGOUT_CODES.includes(reply.body.result)
    : Object.values(reply.body).some((value) => LOGOUT_CODES.includes(value));
}

function readError({ result, msg, data }: JsonObject): HttpErrorModel {
  const [detail] = Array.isArray(data) ? data : [];
  return {
    result: String(result ?? ''),
    // only the last part is meant for the user
    msg: String(msg ?? '')
      .split('|')
      .pop()!,
    ...(isObject(detail) && { data: detail }),
  };
}

/** Reads the value of a response with result 0, or else its error. */
export function parseReply<T>(body: unknown, read: (reply: Envelope) => T): Result<T, HttpErrorModel> {
  try {
    const reply = object.read(body) as Envelope;
    return reply.result === 0 ? ok(read(reply)) : failed(readError(reply));
  } catch (error) {
    if (error instanceof ReplyError) return failed(error.failure);
    if (error instanceof InvalidValueError) return failed(UNREADABLE);
    throw error;
  }
}
