import { effect } from '@preact/signals';
import type { MemberDataModel } from '../../src/api/records/member';
import { clock } from '../../src/core/clock';
import { TestTime } from '../../src/core/TestTime';
import type { Meeting } from '../../src/meeting/Meeting';
import { aMeeting } from '../../src/meeting/testing';
import type { Figure } from './run';

const MEMBER_COUNT = 1000;
const CHANGE_COUNT = 2000;

/** Subscribes to the same signals as a room on screen: the lists, and a tile for each member. */
function subscribe({ members, share }: Meeting) {
  effect(() => {
    members.showMemberArr.value;
    members.handsUpMembers.value;
    members.hostMember.value;
    members.anyCameraOpen.value;
  });
  effect(() => {
    members.mainMember.value.username;
    share.shareState.value;
  });
  for (const member of members.memberList.value) {
    effect(() => {
      member.username;
      member.audio_status;
      member.video_status;
    });
  }
}

const memid = (count: number) => `m${(count * 7) % MEMBER_COUNT}`;
const changes: Record<string, (count: number) => [event: string, record: MemberDataModel]> = {
  'mute or unmute': (count) => ['user.audio_changed', { audio_status: (count >> 10) & 1, audio_type: 1 }],
  'camera on or off': (count) => ['user.video_changed', { video_status: (count >> 10) & 1, video_type: 1 }],
  'raise or lower a hand': (count) => [
    (count >> 10) & 1 ? 'user.handsdown' : 'user.handsup',
    { mem_type: 1 },
  ],
  'join or leave': (count) => [count & 1 ? 'user.left' : 'user.joined', { memid: 'x', role: 3 }],
};

/** Measures how long the client takes to apply a push message in a meeting of 1,000 members. */
export async function bench(): Promise<Figure[]> {
  // with simulated time, the inbox applies each message at once
  new TestTime();
  const meeting = aMeeting();
  meeting.members.add(
    Array.from({ length: MEMBER_COUNT }, (_, count) => ({
      memid: `m${count}`,
      username: `成员${count}`,
      role: 3,
    })),
  );
  subscribe(meeting);
  let mem_seq = 0;
  const took = Object.entries(changes).map(([name, change]) => {
    const messages = Array.from({ length: CHANGE_COUNT }, (_, count) => {
      const [event, record] = change(count);
      const memlist = [{ memid: memid(count), ...record }];
      return { event, payload: { memlist }, mem_seq: ++mem_seq, uuid: 'U' };
    });
    const start = performance.now();
    for (const message of messages) meeting.inbox.receive([message]);
    return { name, ms: (performance.now() - start) / CHANGE_COUNT };
  });
  clock.use();
  const mean = took.reduce((sum, { ms }) => sum + ms, 0) / took.length;
  return [
    ...took.map(({ name, ms }) => ({
      name: `${name} among ${MEMBER_COUNT} members`,
      value: `${ms.toFixed(3)} ms`,
    })),
    { name: 'load of the main thread with 200 changes per second', value: `${(mean * 20).toFixed(1)} %` },
  ];
}
