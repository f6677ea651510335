import { Hono } from 'hono';
import { cors } from 'hono/cors';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import * as v from 'valibot';
import { clock } from '../src/core/clock';
import { NotSignedIn, Refusal } from './Refusal';
import type { Site } from './Site';
import { type Claims, readToken } from './tokens';
import type { User } from './World';

/** One request: what was sent, and by whom. */
export interface Call<Input> {
  site: Site;
  input: Input;
  params: Record<string, string>;
  claims: Claims;
  user: User;
  header(name: string): string | undefined;
}

/** What goes into the reply's envelope, or a reply of another kind; nothing for a plain success. */
export type Reply = { data?: unknown; [field: string]: unknown } | Response | undefined;

export interface Route {
  method: string;
  path: string;
  /** Works without a sign-in; `claims` and `user` are then missing. */
  open?: boolean;
  input: v.GenericSchema;
  run(call: Call<unknown>): Reply | Promise<Reply>;
}

type Handler<Fields extends v.ObjectEntries, Answer> = (
  call: Call<v.InferOutput<v.ObjectSchema<Fields, undefined>>>,
) => Answer;

/** A row of the table of routes. Query and JSON body make one input, checked against `fields`. */
export function route<Fields extends v.ObjectEntries>(
  request: string,
  fields: Fields,
  run: Handler<Fields, Reply | Promise<Reply>> | Handler<Fields, void>,
  { open = false } = {},
): Route {
  const [method = '', path = ''] = request.split(' ');
  return { method, path, open, input: v.object(fields), run: run as Route['run'] };
}

/** A reply that was ordered for the next requests to a path. */
export interface OrderedReply {
  method?: string;
  path: string;
  status: number;
  body: unknown;
  delay: number;
  times: number;
}

/** Who asks: the bearer of a valid token whose sign-in was not ended. */
export function identify({ world }: Site, token: string): { claims: Claims; user: User } {
  const claims = readToken(token);
  const user = claims && world.users.get(claims.user);
  if (!user) throw new NotSignedIn();
  if (claims.until * 1000 < clock.now()) throw new Refusal(711100, '登录已过期，请重新登录');
  if (world.signedOut.has(claims.session)) throw new Refusal(711200, '您已退出登录，请重新登录');
  if (user.closed) throw new Refusal(711300, '账号已注销');
  return { claims, user };
}

export function createRouter(site: Site, routes: Route[]): Hono {
  const app = new Hono({ strict: false });
  app.use(cors({ origin: (origin) => origin, credentials: true, maxAge: 600 }));

  app.use(async (c, next) => {
    const ordered = site.orderedReplies.find(
      ({ method, path, times }) =>
        times > 0 && path === c.req.path && (method ?? c.req.method) === c.req.method,
    );
    if (!ordered) return next();
    ordered.times--;
    await clock.sleep(ordered.delay);
    const { status, body } = ordered;
    return typeof body === 'string'
      ? c.html(body, status as ContentfulStatusCode)
      : c.json(body as object, status as ContentfulStatusCode);
  });

  for (const { method, path, open, input, run } of routes) {
    app.on(method, path, async (c) => {
      const who = open
        ? undefined
        : identify(site, c.req.header('authorization')?.replace('Bearer ', '') ?? '');
      const sent = c.req.method === 'GET' ? {} : await c.req.json().catch(() => ({}));
      const read = v.safeParse(input, { ...c.req.query(), ...sent });
      if (!read.success) {
        const field = v.getDotPath(read.issues[0]) ?? read.issues[0].message;
        throw new Refusal(100400, `参数不正确：${field}`);
      }
      const claimed = [c.req.header('userid'), (read.output as { userid?: string }).userid];
      if (who && claimed.some((id) => id && id !== String(who.user.id))) {
        throw new Refusal(303403, '无权以他人身份操作');
      }
      const call = {
        site,
        input: read.output,
        params: c.req.param(),
        header: (name: string) => c.req.header(name),
        ...(who as { claims: Claims; user: User }),
      };
      const reply = await run(call);
      return reply instanceof Response ? reply : c.json({ result: 0, msg: '操作成功', ...reply });
    });
  }

  app.onError((error, c) => {
    if (error instanceof Refusal) {
      return c.json({ result: error.result, msg: error.message, data: error.data });
    }
    if (error instanceof NotSignedIn) return c.json({ result: 401, msg: '请先登录' }, 401);
    console.error(error);
    return c.json({ result: 500, msg: '服务器内部错误' }, 500);
  });
  return app;
}
