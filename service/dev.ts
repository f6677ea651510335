import * as v from 'valibot';
import { signIn } from './accounts';
import { text } from './input';
import { Refusal } from './Refusal';
import { route } from './router';

/** For people and tests that drive the service from outside. */
export const devRoutes = [
  route(
    'GET /dev/sms',
    { utel: text },
    ({ site, input }) => {
      const sent = site.world.codes.get(input.utel);
      if (!sent) throw new Refusal(404, '没有发送过验证码');
      return { code: sent.code };
    },
    { open: true },
  ),

  route(
    'GET /dev/user',
    { as: v.pipe(v.string(), v.regex(/^\d+$/), v.transform(Number)) },
    ({ site, input }) => {
      const user = [...site.world.users.values()][input.as - 1];
      if (!user) throw new Refusal(404, '没有这个示例用户');
      return signIn(user);
    },
    { open: true },
  ),

  route('POST /dev/reset', {}, ({ site }) => site.reset(), { open: true }),

  route(
    'POST /dev/reply',
    {
      method: v.optional(text),
      path: text,
      status: v.optional(v.pipe(v.number(), v.integer(), v.minValue(200), v.maxValue(599)), 200),
      body: v.optional(v.unknown(), {}),
      delay: v.optional(v.number(), 0),
      times: v.optional(v.number(), 1),
    },
    ({ site, input }) => {
      site.orderedReplies.push(input);
    },
    { open: true },
  ),
];
