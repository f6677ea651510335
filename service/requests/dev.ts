import * as v from 'valibot';
import { type Choice, choices } from '../choices';
import { contacts } from '../contacts';
import { addCrowd } from '../crowd';
import { count, text, whole } from '../input';
import { pastMeetings } from '../past';
import { Refusal } from '../Refusal';
import { fillRollCall } from '../rollCalls';
import { requireMeeting } from '../rooms';
import { route } from '../router';
import { signIn } from './accounts';
import { isEnded } from './rollCalls';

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
    { as: count },
    ({ site, input }) => {
      const users = [...site.world.users.values()];
      const user = users[input.as - 1];
      if (!user) throw new Refusal(404, `只有 ${users.length} 个示例用户：as=1 到 as=${users.length}`);
      return signIn(site, user);
    },
    { open: true },
  ),

  route(
    'POST /dev/crowd',
    {
      confid: text,
      people: v.pipe(whole, v.minValue(0), v.maxValue(5000)),
      cameras: v.optional(v.pipe(whole, v.minValue(0)), 0),
      waiting: v.optional(v.pipe(whole, v.minValue(0), v.maxValue(5000)), 0),
      still: v.optional(v.boolean(), false),
    },
    ({ site, input }) => addCrowd(site, requireMeeting(site.world, input.confid), input),
    { open: true },
  ),

  route(
    'POST /dev/past',
    {
      meetings: v.pipe(whole, v.minValue(1), v.maxValue(10_000)),
      days: v.optional(v.pipe(v.number(), v.minValue(0)), 365),
    },
    ({ site: { world }, input: { meetings, days } }) => {
      const more = pastMeetings([...world.users.values()], meetings, (days * 24 * 3600) / meetings);
      world.past = [...world.past, ...more].sort((a, b) => b.start_time - a.start_time);
    },
    { open: true },
  ),

  route(
    'POST /dev/answers',
    {
      signinid: v.optional(text),
      people: v.optional(v.pipe(whole, v.minValue(0), v.maxValue(2500)), 0),
      viewers: v.optional(v.pipe(whole, v.minValue(0), v.maxValue(2500)), 0),
    },
    ({ site: { world }, input: { signinid, ...who } }) => {
      const running = [...world.signIns.values()].filter((task) => !isEnded(task));
      const task = signinid ? running.find(({ id }) => id === signinid) : running.pop();
      if (!task) throw new Refusal(404, '没有进行中的签到');
      fillRollCall(task, who);
    },
    { open: true },
  ),

  route('GET /dev/contacts', {}, ({ site }) => ({ data: contacts(site.world) }), { open: true }),

  route(
    'POST /dev/network',
    { utel: text, seconds: v.pipe(v.number(), v.minValue(0), v.maxValue(600)) },
    ({ site, input: { utel, seconds } }) => {
      const members = [...site.world.meetings.values()].flatMap((room) => [...room.members.values()]);
      for (const { memid } of members.filter(({ usertel }) => usertel === utel)) {
        site.sfu.dropNetwork(memid, seconds);
        site.push.dropNetwork(site.world.presence.get(memid)?.session ?? '', seconds);
      }
    },
    { open: true },
  ),

  route('POST /dev/reset', {}, ({ site }) => site.reset(), { open: true }),

  route('GET /dev/choices', {}, ({ site }) => ({ data: [...site.otherwise], choices }), { open: true }),

  route(
    'POST /dev/choices',
    { otherwise: v.array(v.picklist(Object.keys(choices) as Choice[])) },
    ({ site, input }) => site.choose(input.otherwise),
    { open: true },
  ),

  route(
    'POST /dev/reply',
    {
      method: v.optional(text),
      // requests are found without a last slash
      path: v.pipe(
        text,
        v.transform((path) => path.replace(/\/$/, '')),
      ),
      status: v.optional(v.pipe(whole, v.minValue(200), v.maxValue(599)), 200),
      body: v.optional(v.unknown(), {}),
      delay: v.optional(v.number(), 0),
      times: v.optional(v.number(), 1),
    },
    ({ site, input }) => {
      site.orderedReplies.push(input);
    },
    { open: true },
  ),

  route(
    'POST /dev/sfu',
    {
      restart: v.optional(v.boolean(), false),
      method: v.optional(text),
      silent: v.optional(v.boolean(), false),
      delay: v.optional(v.number(), 0),
      times: v.optional(v.number(), 1),
    },
    ({ site: { sfu }, input: { restart, method, ...how } }) => {
      if (restart) sfu.restart();
      if (method) sfu.failures.push({ method, ...how });
    },
    { open: true },
  ),
];
