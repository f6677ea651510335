import { afterEach, expect, test, vi } from 'vitest';
import { GroupState } from '../api/records/meeting';
import { AppConfig } from '../core/AppConfig';
import type { Meeting } from './Meeting';
import { webSocketManager } from './push/WebSocketManager';
import { reload } from './reload';
import { aMeeting } from './testing';

afterEach(() => vi.unstubAllGlobals());

function answerAll(answer: object) {
  AppConfig.api = 'http://localhost';
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(answer)));
}

/** The push channel returns, and the service answers everything with this. */
async function returns(meeting: Meeting, answer: object) {
  answerAll(answer);
  meeting.start();
  webSocketManager.events.emit('connected');
  await new Promise<void>((done) => {
    meeting.signal.addEventListener('abort', () => done());
    meeting.inbox.run(async () => done());
  });
}

test.each([
  [3, 0],
  [1, 1],
])('who waits goes in when the push channel returns, if let in meanwhile: %i', async (mem_type, entries) => {
  const enter = vi.fn();
  const meeting = aMeeting({ join_param: { join_type: 2, zone_url: 'Z' } }, { enter });
  await returns(meeting, { result: 0, data: [{ uuid: 'U', memlist: [{ memid: 'self', mem_type }] }] });
  expect(enter).toHaveBeenCalledTimes(entries);
  if (entries) expect(enter.mock.calls[0]![0].join_param).toMatchObject({ join_type: 0, zone_url: 'Z' });
  meeting.leaveMeeting();
});

test('a meeting that is gone by then has ended', async () => {
  const meeting = aMeeting({ join_param: { join_type: 2 } });
  await returns(meeting, { result: 303001, msg: '会议不存在' });
  expect(meeting.stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
});

test('who is in a group learns from any reload that the discussion is over', async () => {
  const conf = (state: number) => ({ uuid: 'U', conf_type: 5, group: { state, master_uuid: 'M' } });
  const meeting = aMeeting({ conf: conf(GroupState.running) });
  const told = vi.fn();
  meeting.events.on('MeetingGroupDiscussionEnd', told);
  for (const state of [GroupState.running, GroupState.ended, GroupState.ended]) {
    answerAll({ result: 0, data: [conf(state)] });
    await reload(meeting, 'seq');
  }
  expect(told).toHaveBeenCalledTimes(1);
});
