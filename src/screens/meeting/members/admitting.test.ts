/*
 * Tests how members are admitted from the waiting room, one by one through `WaitingRows` and all
 * together through `seenMembers`. `TestTime` moves the clock, so the tests can place taps and
 * arrivals at exact moments without waiting.
 */
import { expect, test, vi } from 'vitest';
import { TestTime } from '../../../core/TestTime';
import { aMeeting } from '../../../meeting/testing';
import { seenMembers } from './seenMembers';
import { WaitingRows } from './WaitingRows';

function openWaitingRoom() {
  const time = new TestTime();
  const meeting = aMeeting();
  const { waitingRoom, operations, signal } = meeting;
  waitingRoom.add(['a', 'b', 'c'].map((memid) => ({ memid })));
  // Removes the member before the reply arrives, which is the hard case for the rows: without the
  // kept ones, the next member would move up at once.
  const admit = vi.spyOn(operations, 'agreeWaitingRoom').mockImplementation(async ({ memid = '' }) => {
    waitingRoom.remove([memid]);
    return { ok: true, value: undefined };
  });
  return { time, waitingRoom, signal, admit, rows: new WaitingRows(meeting, signal) };
}

test('quick taps at one place admit only the first member', async () => {
  const { time, waitingRoom, admit, rows } = openWaitingRoom();
  const tapFirstRow = async (pause: number) => {
    await time.advance(pause);
    rows.allowWaitRoomMember(rows.members.value[0]!);
  };
  // The taps come at 0, 350 and 1,050 ms. The last is more than a second after the first but only
  // 700 ms after the second, so it also checks that each tap restarts the delay.
  for (const pause of [0, 350, 700]) await tapFirstRow(pause);
  waitingRoom.add([{ memid: 'd' }]);
  expect(rows.members.value.map((one) => one.memid + (rows.isWaiting(one) ? '' : ' admitted'))).toEqual([
    'a admitted',
    'b',
    'c',
    'd',
  ]);
  // After a full second without a tap the kept rows are dropped, and `b` is now first.
  await tapFirstRow(1000);
  expect(admit.mock.calls.map(([{ memid }]) => memid)).toEqual(['a', 'b']);
});

test('a member whose admission was rejected can be admitted again', async () => {
  const { time, admit, rows } = openWaitingRoom();
  admit.mockResolvedValueOnce({ ok: false, error: { result: '500', msg: '' } });
  const [first] = rows.members.value;
  rows.allowWaitRoomMember(first!);
  expect(rows.isWaiting(first!)).toBe(false);
  // Only lets pending promises settle. After a rejection the member is released without the delay
  // that follows a success.
  await time.advance(0);
  expect(rows.isWaiting(first!)).toBe(true);
});

test('"admit all" leaves out members who arrived just before the tap', async () => {
  const { time, waitingRoom, signal } = openWaitingRoom();
  const seen = seenMembers(waitingRoom.waitingMembers, signal);
  await time.advance(300);
  waitingRoom.add([{ memid: 'd' }]);
  // At the tap `d` has been in the list for only 100 ms and the others for 400 ms. `b` was seen
  // long enough but has left, so it is missing too.
  await time.advance(100);
  waitingRoom.remove(['b']);
  expect(seen().map(({ memid }) => memid)).toEqual(['a', 'c']);
});
