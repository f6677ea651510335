import { AppConfig } from '../core/AppConfig';
import { Attempts, anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';
import { readJson } from '../core/json';
import { logger } from '../core/log';
import { correctNetworkState, isNetworkAvailable } from '../core/network';
import { getSidCode, systemInfoModel } from '../core/SystemTool';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import type { JsonObject } from './records/record';

const log = logger('Request');

/** The longest time without received data. */
const IDLE_TIMEOUT_MS = 30_000;
/** The slowest accepted upload, because `fetch` doesn't report the progress. Example: 1 MB may take 200 s. */
const MIN_UPLOAD_BYTES_PER_MS = 5;

type Query = { [key: string]: string | number | undefined };

export interface Request {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** `undefined` if it would have an invalid segment. Then nothing is sent. */
  path: string | undefined;
  /** Sent in this order, without `undefined` values. */
  query?: Query;
  /** An object is sent as JSON, a string unchanged. */
  body?: JsonObject | string;
  /** The origin of the server, by default `AppConfig.api`. */
  server?: string;
  /** Sent with the sign-in token, even while the user is in a meeting. */
  isAsUser?: boolean;
}

export interface Reply {
  status: number;
  /** The parsed JSON, or `undefined` if it was invalid. */
  body: unknown;
}

/** Encodes the segments of a path. Returns `undefined` if one is empty, "." or "..". */
export function path(
  literals: TemplateStringsArray,
  ...segments: (string | undefined)[]
): string | undefined {
  if (segments.some((segment) => !segment || segment === '.' || segment === '..')) {
    log.warning(`${literals.join('…')} not sent: a segment of its path is invalid`);
    return undefined;
  }
  return literals.map((literal, i) => literal + encodeURIComponent(segments[i] ?? '')).join('');
}

export const get = (path: string | undefined, query?: Query): Request => ({ method: 'GET', path, query });
export const post = (path: string | undefined, body: JsonObject | string): Request => ({
  method: 'POST',
  path,
  body,
});
export const put = (path: string | undefined, body?: JsonObject | string, query?: Query): Request => ({
  method: 'PUT',
  path,
  body,
  query,
});
export const del = (path: string | undefined, body: JsonObject): Request => ({
  method: 'DELETE',
  path,
  body,
});

function urlOf({ server, path, query = {} }: Request): URL {
  const base = (server || AppConfig.api || location.origin).replace(/\/+$/, '');
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${key}=${encodeURIComponent(value!)}`);
  return new URL(`${base}${path}${pairs.length ? `?${pairs.join('&')}` : ''}`);
}

/** Whether a token can be sent to this URL, because it is encrypted or on this machine. */
const isSecure = ({ protocol, hostname }: URL) =>
  protocol === 'https:' || (protocol === 'http:' && /^(localhost|127\.0\.0\.1|\[::1\])$/.test(hostname));

/** The token that a request is sent with at this moment, or an empty string. */
export const tokenOf = ({ isAsUser }: Request): string =>
  isAsUser ? (userDefault.sessionid.value ?? '') : session.token;

function headersOf(request: Request): Record<string, string> {
  const token = tokenOf(request);
  const userid = userDefault.userid.value;
  return {
    machineid: systemInfoModel.value?.machineid ?? '',
    sid: getSidCode(),
    ...(token && { authorization: `Bearer ${token}` }),
    ...(userid && { userid }),
  };
}

/** Logs a failed request with its HTTP status, the result code of the service, or another reason. */
export const logFailure = ({ method, path }: Request, reason: string | number) =>
  log.warning(`${method} ${path}: ${reason}`);

/** Reports the reason in the browser's console, because that is where operators look for rejected requests. */
function reportInsecure(request: Request, { origin }: URL) {
  console.error(`Requests to ${origin} are blocked: the URL must begin with https:`);
  logFailure(request, 'blocked, not encrypted');
}

/** Reads the body of a response. Calls `onData` for each received chunk. */
function readText(response: Response, onData: () => void): Promise<string> {
  if (!response.body) return response.text();
  const chunks = new TransformStream({
    transform(chunk, controller) {
      onData();
      controller.enqueue(chunk);
    },
  });
  return new Response(response.body.pipeThrough(chunks)).text();
}

/** Sends a request. Returns `undefined` if no response arrives in time, or if one of the signals is aborted. */
export async function send(
  request: Request,
  ...abortSignals: (AbortSignal | undefined)[]
): Promise<Reply | undefined> {
  const wasOffline = !isNetworkAvailable.peek();
  const timeout = new AbortController();
  const timers = new Attempts();
  const restartTimer = (uploadMs = 0) =>
    void clock.after(uploadMs + IDLE_TIMEOUT_MS, () => timeout.abort(), timers.next());
  try {
    const url = urlOf(request);
    if (!isSecure(url)) return void reportInsecure(request, url);
    const body = typeof request.body === 'object' ? JSON.stringify(request.body) : request.body;
    restartTimer(new Blob([body ?? '']).size / MIN_UPLOAD_BYTES_PER_MS);
    const response = await fetch(url.href, {
      method: request.method,
      headers: {
        ...headersOf(request),
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      body,
      signal: anySignal(...abortSignals, timeout.signal),
      // Browsers only cache GET responses. For other requests, "no-store" would only repeat the preflight each time.
      cache: request.method === 'GET' ? 'no-store' : 'default',
    });
    restartTimer();
    if (wasOffline) correctNetworkState();
    if (!response.ok) logFailure(request, response.status);
    return { status: response.status, body: readJson(await readText(response, restartTimer)) };
  } catch (error) {
    const reason = timeout.signal.aborted ? 'timeout' : (error as Error).message;
    if (!abortSignals.some((one) => one?.aborted)) logFailure(request, reason);
    return undefined;
  } finally {
    timers.end();
    timeout.abort();
  }
}
