import type { Signal } from '@preact/signals';
import { afterEach, expect, test, vi } from 'vitest';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { memberList, respond, SELF } from './service.testing';
import { aMeeting } from './testing';

afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

test.each([
  ['the latest share if only one may run', 3, ['A', 'B'], 'B'],
  ['the first share if several may run', 0, ['A', 'B'], 'A'],
  ['a share whose member is in the media room', 3, ['A'], 'A'],
])('shows %s', (_, share_priviledge_type, present, shown) => {
  const meeting = aMeeting();
  meeting.changeInfo({ settings: { share_priviledge_type } });
  for (const memid of present) meeting.roomClient.getMember(memid).joinCount.value = 1;
  meeting.members.add(['A', 'B'].map((memid) => ({ memid, share_status: 1 })));
  expect(meeting.share.sharePeer.value?.memid).toBe(shown);
});

test.each([
  ["ends the user's share if the service doesn't list it for some time", 0, ['共享已结束']],
  ["keeps the user's share if only an outdated list lacked it", 1, []],
])('%s', async (_, share_status, expected) => {
  AppConfig.api = 'http://localhost';
  const time = new TestTime();
  const meeting = aMeeting();
  const notices: string[] = [];
  meeting.events.on('notice', ({ text }) => notices.push(text));
  const own = meeting.roomClient.engine.own.cscreen as Signal<unknown>;
  own.value = { appData: { mediaStatus: { share_type: 1 } } };
  meeting.share.followListing(meeting.signal);
  respond({ '/participants': memberList({ ...SELF, share_status }) });
  meeting.members.reload([SELF]);
  await time.advance(10_000);
  expect(notices).toEqual(expected);
});

test("lists the user's share as ended if the service ended it while it was starting", async () => {
  const { roomClient, members, selfMember, share } = aMeeting();
  const { own } = roomClient.engine;
  const startShareScreen = async () => {
    for (const share_status of [1, 0]) members.update([{ memid: selfMember.memid, share_status }]);
    (own.cscreen as Signal<unknown>).value = { appData: {} };
    return { ok: true };
  };
  Object.assign(own, { startShareScreen });
  await share.startScreenSharing(async () => true);
  expect(selfMember.share_status).toBe(0);
});
