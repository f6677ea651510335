import { expect, test } from 'vitest';
import { aMeeting } from './testing';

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
