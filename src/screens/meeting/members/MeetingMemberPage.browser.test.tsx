/*
 * Checks in a real browser that the list of members stays cheap to update when it is long. The
 * test wraps Preact's `diffed` hook to count renders of `MeetingMemberCell`, waits until the list
 * has settled, and then counts the renders that follow each single change.
 */
import { options, render, type VNode } from 'preact';
import { afterEach, expect, test, vi } from 'vitest';
import { navigation } from '../../../core/navigation';
import { watchScreen } from '../../../core/screen';
import { meetingManager } from '../../../meeting/MVMeetingManager';
import { aMeeting } from '../../../meeting/testing';
import { PageStack } from '../../../ui/pages/PageStack';
import MeetingMemberPage from './MeetingMemberPage';
import { MeetingMemberCell } from './MemberRows';
import '../../../ui/theme.css';

const root = document.body.appendChild(document.createElement('div'));
/**
 * The hook is global to Preact, so the earlier one is kept here and put back after the test.
 */
const { diffed } = options;
afterEach(() => {
  options.diffed = diffed;
  render(null, root);
  root.remove();
});

const waitForFrames = async (count: number) => {
  for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame);
};

test('renders only one row when one of 5,000 members changes', async () => {
  const host = { memid: 'self', role: 1 };
  const meeting = aMeeting({ conf: { uuid: 'U' }, mem: host });
  meeting.members.add([host, ...Array.from({ length: 5000 }, (_, at) => ({ memid: `m${at}` }))]);
  vi.spyOn(meetingManager.current, 'peek').mockReturnValue(meeting);

  let rowsDrawn = 0;
  // The earlier hook has to be called too, because `preact/hooks` and the signals integration do
  // their work through the same option.
  options.diffed = (vnode: VNode) => {
    diffed?.(vnode);
    if (vnode.type === MeetingMemberCell) rowsDrawn++;
  };
  const countRowsDrawnBy = async (change: () => unknown) => {
    rowsDrawn = 0;
    change();
    // Signals update components asynchronously, so the count is read only after a few frames.
    await waitForFrames(3);
    return rowsDrawn;
  };

  watchScreen();
  render(<PageStack />, root);
  navigation.show('/MeetingMember', MeetingMemberPage);
  await expect.poll(() => rowsDrawn).toBeGreaterThan(10);
  // the rows out of sight are rendered in later frames
  for (let drawn = 0; drawn !== rowsDrawn; await waitForFrames(5)) drawn = rowsDrawn;
  // Of 5,001 members fewer than 60 rows may be drawn, which shows that only a window of the list
  // is rendered.
  expect(rowsDrawn).toBeLessThan(60);
  const { members } = meeting;
  expect(await countRowsDrawnBy(() => members.update([{ memid: 'm3', audio_status: 1 }]))).toBe(1);
  expect(await countRowsDrawnBy(() => members.update([{ memid: 'm3', is_handsup: 1 }]))).toBe(1);
  // This member is far below the visible part, so no row has to be drawn.
  expect(await countRowsDrawnBy(() => members.update([{ memid: 'm4000', username: '李四' }]))).toBe(0);
  expect(await countRowsDrawnBy(() => members.remove(['m0']))).toBeLessThanOrEqual(1);
});
