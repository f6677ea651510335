import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { cors } from 'hono/cors';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import * as v from 'valibot';
import { isObject, type JsonObject } from '../src/api/records/record';
import { ResultCode } from '../src/api/resultCodes';
import { clock } from '../src/core/clock';
import { authenticate, type Identity } from './identity';
import type { InputOf } from './input';
import type { MeetingServer } from './MeetingServer';
import { NotSignedIn, Refusal } from './Refusal';
import { withoutEmptyFields } from './records';

/** An HTTP request with its checked input and its sender. */
export interface ApiRequest<Input> extends Identity {
  server: MeetingServer;
  input: Input;
  params: Record<string, string>;
  header(name: string): string | undefined;
}

/** Fields that are added to the JSON response, or a whole response of another type. */
export type Reply = { data?: unknown; [field: string]: unknown } | Response | undefined;

/** A handler may return nothing if it has no data to send. */
export type Handler<Asked, Answer> = ((call: Asked) => Answer) | ((call: Asked) => void);

export interface Route {
  method: string;
  path: string;
  /** Requests need no token. Then they have no `claims` and `user`. */
  isPublic: boolean;
  input: v.GenericSchema;
  run(request: ApiRequest<unknown>): Reply | Promise<Reply>;
}

/** Defines a route. `fields` validates the input, which combines the query and the JSON body. */
export function route<Fields extends v.ObjectEntries>(
  pattern: string,
  fields: Fields,
  run: Handler<ApiRequest<InputOf<Fields>>, Reply | Promise<Reply>>,
  { isPublic = false } = {},
): Route {
  const [method = '', path = ''] = pattern.split(' ');
  return { method, path, isPublic, input: v.object(fields), run: run as Route['run'] };
}

/** A response that `/dev/reply` has set for the next requests whose path ends with `path`. */
export interface TestResponse {
  method?: string;
  path: string;
  status: number;
  body: unknown;
  delay: number;
  times: number;
}

/**
 * Reads the whole body first. A response before its end would close the connection, on which the client may already be
 * sending the next request.
 */
const readWhole: MiddlewareHandler = async ({ req }, next) => {
  if (req.method !== 'GET') await req.text();
  return next();
};

const LOCAL = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/;
const rejectForeign = ({ json }: Context) => json({ result: 403, msg: '只有本机的页面可以使用' }, 403);

/**
 * Rejects requests to another host name. Otherwise a website could give its own name the address 127.0.0.1, and its
 * pages would count as pages of this service (DNS rebinding).
 */
const checkHost: MiddlewareHandler = async (context, next) => {
  // requests of the simulation have no headers of their own
  const host = context.req.header('host') ?? new URL(context.req.url).host;
  return LOCAL.test(host) ? next() : rejectForeign(context);
};

/** Rejects requests that a browser sends for the page of another website. */
const checkOrigin: MiddlewareHandler = async (context, next) => {
  const origin = context.req.header('origin') ?? 'http://localhost';
  return LOCAL.test(origin.replace(/^https?:\/\//, '')) ? next() : rejectForeign(context);
};

const sendTestResponse =
  (server: MeetingServer): MiddlewareHandler =>
  async ({ req, html, json }, next) => {
    const testResponse = server.testResponses.find(
      ({ method, path, times }) =>
        times > 0 && req.path.endsWith(path) && (method ?? req.method) === req.method,
    );
    if (!testResponse) return next();
    testResponse.times--;
    await clock.sleep(testResponse.delay);
    const status = testResponse.status as ContentfulStatusCode;
    return typeof testResponse.body === 'string'
      ? html(testResponse.body, status)
      : json(testResponse.body as object, status);
  };

function parseJson(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return undefined;
  }
}

/** Returns the query parameters and the fields of the JSON body in one object. */
async function readInput({ req }: Context): Promise<JsonObject> {
  const body = parseJson((await req.text()) || '{}');
  if (!isObject(body)) throw new Refusal(ResultCode.badParameters, '参数格式不正确');
  return { ...req.query(), ...body };
}

function validate(sent: JsonObject, fields: v.GenericSchema): unknown {
  const read = v.safeParse(fields, sent);
  if (read.success) return read.output;
  const field = v.getDotPath(read.issues[0]) ?? read.issues[0].message;
  throw new Refusal(ResultCode.badParameters, `参数不正确：${field}`);
}

/** The responses that the variant `sparseRecords` leaves as they are. Push messages need values that are 0. */
const UNCHANGED_RESPONSES = /^\/(dev\/|cc\/v1\/msg$)/;

const handle =
  (server: MeetingServer, { isPublic, input: fields, run }: Route) =>
  async (context: Context) => {
    const header = (name: string) => context.req.header(name);
    const identity = isPublic
      ? undefined
      : authenticate(server, header('authorization')?.replace('Bearer ', ''));
    const received = await readInput(context);
    // clients send their user id as well, which has to match the token
    for (const id of identity ? [header('userid'), received.userid] : []) {
      if (id && id !== String(identity?.user.id)) throw new Refusal(ResultCode.denied, '无权以他人身份操作');
    }
    const input = validate(received, fields);
    const reply = await run({
      server,
      input,
      params: context.req.param(),
      header,
      ...(identity as Identity),
    });
    if (reply instanceof Response) return reply;
    const isSparse = server.variants.has('sparseRecords') && !UNCHANGED_RESPONSES.test(context.req.path);
    return context.json({ result: 0, msg: '操作成功', ...(isSparse ? withoutEmptyFields(reply) : reply) });
  };

/** The codes that the variant `otherCodes` changes. */
const ASSUMED_CODES: number[] = [ResultCode.denied, ResultCode.removed];

const respondWithError =
  (server: MeetingServer) =>
  (error: Error, { json }: Context) => {
    if (error instanceof Refusal) {
      const isOther = server.variants.has('otherCodes') && ASSUMED_CODES.includes(error.result);
      return json({ result: error.result + (isOther ? 1000 : 0), msg: error.message, data: error.data });
    }
    if (error instanceof NotSignedIn) return json({ result: 401, msg: '请先登录' }, 401);
    console.error(error);
    return json({ result: 500, msg: '服务器内部错误' }, 500);
  };

/** Closes the connection, because the rest of the body isn't read. */
const respondTooLong = ({ json }: Context) =>
  json({ result: 413, msg: '内容过长' }, 413, { connection: 'close' });

export function createRouter(server: MeetingServer, routes: Route[]): Hono {
  const app = new Hono({ strict: false });
  app.use(checkHost);
  app.use(cors({ origin: '*', maxAge: 600 }));
  app.use(bodyLimit({ maxSize: 20_000_000, onError: respondTooLong }));
  app.use(readWhole);
  app.use('/dev/*', checkOrigin);
  app.use(sendTestResponse(server));
  for (const route of routes) app.on(route.method, route.path, handle(server, route));
  app.onError(respondWithError(server));
  return app;
}
