import { AppConfig } from '../core/AppConfig';
import { Attempts, anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';
import { readJson } from '../core/json';
import { logger } from '../core/log';
import { getSidCode, systemInfoModel } from '../core/SystemTool';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import type { JsonObject } from './records/record';

const log = logger('Request');

/** A line that says nothing for so long is dead. */
const IDLE_TIMEOUT_MS = 30_000;
/** In bytes a millisecond. Nobody can see how much of a body has left: so long even a slow line may take for it. */
const MIN_BYTES_PER_MS = 5;

type Query = { [key: string]: string | number | undefined };

export interface Request {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** Nothing when one of its segments can't stand in a path. */
  path: string | undefined;
  /** In the order in which it is sent; what is undefined is left out. */
  query?: Query;
  /** A text is sent as it is. */
  body?: JsonObject | string;
  /** Another server than the API's. */
  server?: string;
  /** Sent with the token of the sign-in, also while the user is in a meeting. */
  isAsUser?: boolean;
}

export interface Reply {
  status: number;
  /** The decoded JSON, or nothing when it was none. */
  body: unknown;
}

/** A path whose segments are encoded; nothing when one is empty or would climb. */
export function path(texts: TemplateStringsArray, ...segments: (string | undefined)[]): string | undefined {
  if (segments.some((segment) => !segment || segment === '.' || segment === '..')) {
    log.warning(`${texts.join('…')} lacks a part and is not sent`);
    return undefined;
  }
  return texts.map((text, i) => text + encodeURIComponent(segments[i] ?? '')).join('');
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

function addressOf({ server, path, query = {} }: Request): URL {
  const base = (server || AppConfig.api || location.origin).replace(/\/+$/, '');
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${key}=${encodeURIComponent(value!)}`);
  return new URL(`${base}${path}${pairs.length ? `?${pairs.join('&')}` : ''}`);
}

/** Tokens travel encrypted, or inside this machine. */
const isTrusted = ({ protocol, hostname }: URL) =>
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

/** One line for a request that failed: its status, the service's result code, or what else went wrong. */
export const noteFailure = ({ method, path }: Request, why: string | number) =>
  log.warning(`${method} ${path}: ${why}`);

/** Whoever sets up the servers finds the reason in the browser's console, as for all that a browser refuses. */
function refuse(request: Request, { origin }: URL) {
  console.error(`${origin} is not asked: its address has to begin with https:`);
  noteFailure(request, 'not sent unencrypted');
}

/** What an answer holds; `heard` is called with each piece of it that comes. */
function textOf(answer: Response, heard: () => void): Promise<string> {
  if (!answer.body) return answer.text();
  const pieces = new TransformStream({
    transform(piece, out) {
      heard();
      out.enqueue(piece);
    },
  });
  return new Response(answer.body.pipeThrough(pieces)).text();
}

/** Sends one request; without an answer, or when `abortSignal` ends first, there is no reply. */
export async function send(request: Request, abortSignal?: AbortSignal): Promise<Reply | undefined> {
  const over = new AbortController();
  const waits = new Attempts();
  const wait = (sending = 0) => void clock.after(sending + IDLE_TIMEOUT_MS, () => over.abort(), waits.next());
  try {
    const address = addressOf(request);
    if (!isTrusted(address)) return void refuse(request, address);
    const body = typeof request.body === 'object' ? JSON.stringify(request.body) : request.body;
    wait(new Blob([body ?? '']).size / MIN_BYTES_PER_MS);
    const response = await fetch(address.href, {
      method: request.method,
      headers: {
        ...headersOf(request),
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      body,
      signal: anySignal(abortSignal, over.signal),
      // the others are never answered from a cache, and would cost one request more each on another origin
      cache: request.method === 'GET' ? 'no-store' : 'default',
    });
    wait();
    if (!response.ok) noteFailure(request, response.status);
    return { status: response.status, body: readJson(await textOf(response, wait)) };
  } catch (error) {
    const why = over.signal.aborted ? 'no answer in time' : (error as Error).message;
    if (!abortSignal?.aborted) noteFailure(request, why);
    return undefined;
  } finally {
    waits.end();
    over.abort();
  }
}
