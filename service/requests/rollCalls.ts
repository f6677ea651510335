/*
 * Starts, changes, reads and ends roll calls, which are kept by id in the `rollCalls` map of the
 * store. Any user who gets through the router may read the record of a roll call, but changing it,
 * ending it and reading its answers require the user who started it. Expiry is never written to
 * the store: `isEnded` compares the time limit with the clock on each call.
 */
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { ResultCode } from '../../src/api/resultCodes';
import { clock } from '../../src/core/clock';
import { toWire } from '../../src/core/dates';
import { filter, text } from '../input';
import { Refusal } from '../Refusal';
import { type ApiRequest, route } from '../router';
import type { RollCall } from '../Store';

/**
 * Used for starting and changing. A `timing` of 0 means no time limit, and a change that leaves it
 * out sets it to 0.
 */
const rollCallFields = {
  ctype: v.picklist([0, 1, 2]),
  timing: v.optional(v.pipe(v.number(), v.minValue(0)), 0),
  extends: v.array(v.object({ text, value: text })),
};

/**
 * A missing id becomes the text `undefined`, which matches no roll call and is refused like an
 * unknown one.
 */
function requireRollCall({ server }: ApiRequest<unknown>, id: unknown): RollCall {
  const found = server.store.rollCalls.get(String(id));
  if (!found) throw new Refusal(304001, '签到不存在');
  return found;
}

function requireOwnRollCall(request: ApiRequest<unknown>, id: unknown): RollCall {
  const found = requireRollCall(request, id);
  if (found.userid !== String(request.user.id))
    throw new Refusal(ResultCode.denied, '只能操作自己发起的签到');
  return found;
}

/**
 * `created` is in milliseconds and `timing` in seconds. With a `timing` of 60, a roll call is
 * still open exactly 60,000 ms after its start and ended 1 ms later.
 */
export const isEnded = ({ ended, timing, created }: RollCall) =>
  ended || (timing > 0 && created + timing * 1000 < clock.now());

/**
 * Numbers and flags are sent as text. `run_timing` is in whole seconds, so 90,500 ms gives `90`,
 * and it keeps growing after the end.
 */
const rollCallRecord = (rollCall: RollCall, userid: string) => ({
  id: rollCall.id,
  state: isEnded(rollCall) ? '1' : '0',
  dt_ctime: toWire(new Date(rollCall.created)),
  timing: String(rollCall.timing),
  ctype: String(rollCall.ctype),
  run_timing: String(Math.floor((clock.now() - rollCall.created) / 1000)),
  extends: rollCall.extends,
  issign: rollCall.answers.normal_user.some((answer) => answer.userid === userid) ? '1' : '0',
});

export const rollCallRoutes = [
  route('POST /khm/v1/signm', rollCallFields, ({ server, user, input }) => {
    const id = randomUUID();
    const answers = { normal_user: [], live_user: [] };
    const owner = { userid: String(user.id), confid: '' };
    server.store.rollCalls.set(id, { id, ...owner, created: clock.now(), ended: false, answers, ...input });
    return { data: [{ id }] };
  }),

  route('PUT /khm/v1/signm', { mid: text, ...rollCallFields }, (request) => {
    // `mid` is split off so that it isn't copied into the roll call. `created` stays, so a new
    // `timing` still counts from the original start.
    const { mid, ...changes } = request.input;
    Object.assign(requireOwnRollCall(request, mid), changes);
    return { data: [{ id: mid }] };
  }),

  route('GET /khm/v1/signm/:id', {}, (request) => ({
    data: rollCallRecord(requireRollCall(request, request.params.id), String(request.user.id)),
  })),

  route('GET /khm/v1/signm', { filter }, (request) => ({
    data: rollCallRecord(requireRollCall(request, request.input.filter.mid), String(request.user.id)),
  })),

  route('GET /khm/v1/signresult', { filter }, (request) => {
    const { answers } = requireOwnRollCall(request, request.input.filter.mid);
    // All answers are sent at once, so the page fields describe a single page.
    const count = answers.normal_user.length + answers.live_user.length;
    return { data: answers, totalelements: count, totalpages: 1, pageindex: 1, rowcount: count };
  }),

  route('PUT /mtc/v1/confsigninends', { signinid: text }, (request) => {
    requireOwnRollCall(request, request.input.signinid).ended = true;
  }),
];
