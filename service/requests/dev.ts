/*
 * Puts the service into states that are hard to reach by hand: crowds, past meetings, answered
 * roll calls, lost networks and prepared failures. The handlers work directly on the store, the
 * push connections and the SFU, or hand over to helpers that do, so their effects show up in the
 * ordinary routes. Prepared replies and SFU failures are appended to lists for later requests,
 * whereas most other changes are made at once.
 */
import * as v from 'valibot';
import { contacts } from '../contacts';
import { addCrowd } from '../crowd';
import { count, integer, text } from '../input';
import { pastMeetings } from '../past';
import { Refusal } from '../Refusal';
import { fillRollCall } from '../rollCalls';
import { requireMeeting } from '../rooms';
import { route } from '../router';
import { type Variant, variantDescriptions } from '../variants';
import { signIn } from './accounts';
import { isEnded } from './rollCalls';

/** Routes with which developers and tests control the service. README.md describes them. */
export const devRoutes = [
  route(
    'GET /dev/sms',
    { utel: text },
    ({ server, input }) => {
      const sent = server.store.codes.get(input.utel);
      if (!sent) throw new Refusal(404, '没有发送过验证码');
      return { code: sent.code };
    },
    { isPublic: true },
  ),

  route(
    'GET /dev/user',
    { as: count },
    ({ server, input }) => {
      // A Map keeps the order of insertion, so a number stands for the same user as long as the
      // earlier entries stay.
      const users = [...server.store.users.values()];
      // `as` counts from 1: `as=1` is `users[0]`. A number beyond the end yields undefined and is
      // refused with the valid range.
      const user = users[input.as - 1];
      if (!user) throw new Refusal(404, `只有 ${users.length} 个示例用户：as=1 到 as=${users.length}`);
      return signIn(server, user);
    },
    { isPublic: true },
  ),

  route(
    'POST /dev/crowd',
    {
      confid: text,
      people: v.pipe(integer, v.minValue(0), v.maxValue(5000)),
      cameras: v.optional(v.pipe(integer, v.minValue(0)), 0),
      waiting: v.optional(v.pipe(integer, v.minValue(0), v.maxValue(5000)), 0),
      still: v.optional(v.boolean(), false),
    },
    ({ server, input }) => addCrowd(server, requireMeeting(server.store, input.confid), input),
    { isPublic: true },
  ),

  route(
    'POST /dev/past',
    {
      meetings: v.pipe(integer, v.minValue(1), v.maxValue(10_000)),
      days: v.optional(v.pipe(v.number(), v.minValue(0)), 365),
    },
    ({ server: { store }, input: { meetings, days } }) => {
      // The last argument spreads the meetings evenly over the period, in seconds: 100 meetings in
      // 365 days give 365 * 86,400 / 100 = 315,360. The minimum of 1 meeting rules out a division
      // by zero.
      const more = pastMeetings([...store.users.values()], meetings, (days * 24 * 3600) / meetings);
      // Sorts again after each addition, newest first, because the history routes cut their pages
      // from this list in its stored order.
      store.past = [...store.past, ...more].sort((a, b) => b.start_time - a.start_time);
    },
    { isPublic: true },
  ),

  route(
    'POST /dev/answers',
    {
      signinid: v.optional(text),
      people: v.optional(v.pipe(integer, v.minValue(0), v.maxValue(2500)), 0),
      viewers: v.optional(v.pipe(integer, v.minValue(0), v.maxValue(2500)), 0),
    },
    ({ server: { store }, input: { signinid, ...who } }) => {
      // `running` is a new array, so the `pop` below takes nothing out of the store.
      const running = [...store.rollCalls.values()].filter((rollCall) => !isEnded(rollCall));
      // Without an id, the roll call that was added to the store last is chosen, as the Map lists
      // its values in order of insertion. An id that belongs to an ended roll call finds nothing
      // and leads to the 404.
      const rollCall = signinid ? running.find(({ id }) => id === signinid) : running.pop();
      if (!rollCall) throw new Refusal(404, '没有进行中的签到');
      fillRollCall(rollCall, who);
    },
    { isPublic: true },
  ),

  route('GET /dev/contacts', {}, ({ server }) => ({ data: contacts(server.store) }), { isPublic: true }),

  route(
    'POST /dev/network',
    { utel: text, seconds: v.pipe(v.number(), v.minValue(0), v.maxValue(600)) },
    ({ server, input: { utel, seconds } }) => {
      // Looks through all rooms, as the person may be in a group instead of the main meeting, or
      // be present more than once.
      const members = [...server.store.meetings.values()].flatMap((room) => [...room.members.values()]);
      for (const { memid } of members.filter(({ usertel }) => usertel === utel)) {
        // Media and push messages use separate connections, so both have to be interrupted for the
        // same time to imitate a lost network.
        server.sfu.dropNetwork(memid, seconds);
        server.push.dropNetwork(server.store.presence.get(memid)?.session ?? '', seconds);
      }
    },
    { isPublic: true },
  ),

  route('POST /dev/reset', {}, ({ server }) => server.reset(), { isPublic: true }),

  route(
    'GET /dev/variants',
    {},
    ({ server }) => ({ data: [...server.variants], variants: variantDescriptions }),
    { isPublic: true },
  ),

  route(
    'POST /dev/variants',
    { variants: v.array(v.picklist(Object.keys(variantDescriptions) as Variant[])) },
    ({ server, input }) => server.setVariants(input.variants),
    { isPublic: true },
  ),

  route(
    'POST /dev/reply',
    {
      method: v.optional(text),
      // the paths of requests are compared without a trailing slash
      path: v.pipe(
        text,
        v.transform((path) => path.replace(/\/$/, '')),
      ),
      status: v.optional(v.pipe(integer, v.minValue(200), v.maxValue(599)), 200),
      body: v.optional(v.unknown(), {}),
      delay: v.optional(v.number(), 0),
      times: v.optional(v.number(), 1),
    },
    ({ server, input }) => {
      // The schema has filled in the defaults, so a request with nothing but a `path` adds an
      // entry with status 200, an empty object as body, no delay and `times` 1.
      server.testResponses.push(input);
    },
    { isPublic: true },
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
    ({ server: { sfu }, input: { restart, method, ...how } }) => {
      // The restart comes first, so a failure sent in the same request is added after it. Without
      // `method`, the fields `silent`, `delay` and `times` have no effect.
      if (restart) sfu.restart();
      if (method) sfu.failures.push({ method, ...how });
    },
    { isPublic: true },
  ),
];
