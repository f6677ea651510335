import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { ResultCode } from '../../src/api/resultCodes';
import { clock } from '../../src/core/clock';
import { toWire } from '../../src/core/dates';
import { filter, text } from '../input';
import { Refusal } from '../Refusal';
import { type Call, route } from '../router';
import type { SignInTask } from '../World';

const task = {
  ctype: v.picklist([0, 1, 2]),
  timing: v.optional(v.pipe(v.number(), v.minValue(0)), 0),
  extends: v.array(v.object({ text, value: text })),
};

function requireTask({ site }: Call<unknown>, id: unknown): SignInTask {
  const found = site.world.signIns.get(String(id));
  if (!found) throw new Refusal(304001, '签到不存在');
  return found;
}

function requireOwnTask(call: Call<unknown>, id: unknown): SignInTask {
  const found = requireTask(call, id);
  if (found.userid !== String(call.user.id)) throw new Refusal(ResultCode.denied, '只能操作自己发起的签到');
  return found;
}

export const isEnded = ({ ended, timing, created }: SignInTask) =>
  ended || (timing > 0 && created + timing * 1000 < clock.now());

const signInRecord = (task: SignInTask, userid: string) => ({
  id: task.id,
  state: isEnded(task) ? '1' : '0',
  dt_ctime: toWire(new Date(task.created)),
  timing: String(task.timing),
  ctype: String(task.ctype),
  run_timing: String(Math.floor((clock.now() - task.created) / 1000)),
  extends: task.extends,
  issign: task.answers.normal_user.some((answer) => answer.userid === userid) ? '1' : '0',
});

export const signInRoutes = [
  route('POST /khm/v1/signm', task, ({ site, user, input }) => {
    const id = randomUUID();
    const answers = { normal_user: [], live_user: [] };
    const owner = { userid: String(user.id), confid: '' };
    site.world.signIns.set(id, { id, ...owner, created: clock.now(), ended: false, answers, ...input });
    return { data: [{ id }] };
  }),

  route('PUT /khm/v1/signm', { mid: text, ...task }, (call) => {
    const { mid, ...changes } = call.input;
    Object.assign(requireOwnTask(call, mid), changes);
    return { data: [{ id: mid }] };
  }),

  route('GET /khm/v1/signm/:id', {}, (call) => ({
    data: signInRecord(requireTask(call, call.params.id), String(call.user.id)),
  })),

  route('GET /khm/v1/signm', { filter }, (call) => ({
    data: signInRecord(requireTask(call, call.input.filter.mid), String(call.user.id)),
  })),

  route('GET /khm/v1/signresult', { filter }, (call) => {
    const { answers } = requireOwnTask(call, call.input.filter.mid);
    const count = answers.normal_user.length + answers.live_user.length;
    return { data: answers, totalelements: count, totalpages: 1, pageindex: 1, rowcount: count };
  }),

  route('PUT /mtc/v1/confsigninends', { signinid: text }, (call) => {
    requireOwnTask(call, call.input.signinid).ended = true;
  }),
];
