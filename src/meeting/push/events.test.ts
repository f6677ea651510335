import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CreateMeetModel } from '../../api/records/meeting';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import type { Meeting } from '../Meeting';
import { aMeeting, fakeRoomClient } from '../testing';

beforeEach(() => void new TestTime());
afterEach(() => clock.use());

const groups = { state: 2, group_list_info: [{ uuid: 'G', name: '一组' }, { uuid: 'U' }] };

/** A meeting with the user, the host H, the co-host C and the member A. W is in the waiting room. */
function createMeeting(conf: CreateMeetModel = {}) {
  const roomClient = fakeRoomClient();
  const mute = vi.spyOn(roomClient.engine.own, 'muteMyAudio');
  const meeting = aMeeting({ conf: { uuid: 'U', group: groups, ...conf } }, roomClient);
  meeting.members.add([
    { memid: 'self', role: 3 },
    { memid: 'H', role: 1 },
    { memid: 'C', role: 2, is_handsup: 1 },
    { memid: 'A', usertel: '138', username: '甲' },
  ]);
  meeting.waitingRoom.add([{ memid: 'W' }]);
  const events: unknown[][] = vi.spyOn(meeting.events, 'emit').mock.calls;
  const push = (event: string, payload: object, sequence: object = {}) =>
    meeting.inbox.receive([{ event, uuid: 'U', payload: JSON.parse(JSON.stringify(payload)), ...sequence }]);
  return { meeting, events, mute, push };
}

const ids = (members: readonly { memid: string }[]) => members.map(({ memid }) => memid).join('');
const memlistWith = (memid: string, change: object) => ({ memlist: [{ memid, ...change }] });
const fieldOf = (memid: string, key: 'username' | 'group_uuid' | 'audio_status') => (meeting: Meeting) =>
  meeting.members.getMemberModel(memid)?.[key];

type Case = [
  event: string,
  payload: object,
  read: (meeting: Meeting) => unknown,
  before: unknown,
  after: unknown,
];

test.each<Case>([
  [
    'user.joined',
    memlistWith('B', {}),
    ({ members }) => ids(members.memberList.value),
    'selfHCA',
    'selfHCAB',
  ],
  ['user.left', memlistWith('H', {}), ({ members }) => members.hostMember.value?.memid, 'H', undefined],
  [
    'user.joined_waiting_room',
    { memlist: [{ memid: 'V' }, { memid: 'W' }] },
    ({ waitingRoom }) => ids(waitingRoom.waitingMembers.value),
    'W',
    'WV',
  ],
  [
    'user.joined_waiting_room',
    memlistWith('V', { mem_type: 1 }),
    ({ waitingRoom }) => waitingRoom.waitingMembers.value.map(({ mem_type }) => mem_type).join(),
    '3',
    '3,3',
  ],
  [
    'user.left_waiting_room',
    memlistWith('W', {}),
    ({ waitingRoom }) => ids(waitingRoom.waitingMembers.value),
    'W',
    '',
  ],
  [
    'user.role_changed',
    memlistWith('A', { role: 1 }),
    ({ members }) => ids(members.memberList.value),
    'selfHCA',
    'selfACH',
  ],
  [
    'user.role_changed',
    memlistWith('C', { role: 3 }),
    ({ members }) => ids(members.coHostList.value),
    'C',
    '',
  ],
  [
    'user.handsup',
    memlistWith('A', { mem_type: 1 }),
    ({ members }) => ids(members.handsUpMembers.value),
    'C',
    'CA',
  ],
  [
    'user.handsup',
    memlistWith('A', { mem_type: 3 }),
    ({ members }) => ids(members.handsUpMembers.value),
    'C',
    'C',
  ],
  [
    'user.handsdown',
    memlistWith('C', { mem_type: 1 }),
    ({ members }) => ids(members.handsUpMembers.value),
    'C',
    '',
  ],
  ['user.name_changed', memlistWith('A', { username: '乙' }), fieldOf('A', 'username'), '甲', '乙'],
  ['user.audio_changed', memlistWith('A', { audio_status: 1 }), fieldOf('A', 'audio_status'), 0, 1],
  [
    'user.video_changed',
    memlistWith('A', { video_status: 1 }),
    ({ members }) => members.anyCameraOpen.value,
    false,
    true,
  ],
  [
    'user.spotlight_changed',
    memlistWith('A', { is_spotlight: 1, spotlight_seq: 1 }),
    ({ members }) => members.mainMember.value.memid,
    'self',
    'A',
  ],
  [
    'user.share_started',
    memlistWith('A', { share_status: 1, share_type: 2 }),
    ({ share }) => [share.shareState.value, share.sharePeer.value?.memid].join(),
    'none,',
    'remote,A',
  ],
  ['conf.group_move', { memid: 'A', uuid: 'G' }, fieldOf('A', 'group_uuid'), '', 'G'],
])('applies %s %j', (event, payload, read, before, after) => {
  const { meeting, push } = createMeeting();
  expect(read(meeting)).toBe(before);
  push(event, payload, { mem_seq: 1 });
  expect(read(meeting)).toBe(after);
});

test.each<Case>([
  [
    'conf.setting_changed',
    { settings: { is_lock: 1 } },
    ({ settings }) => settings.value.is_lock,
    undefined,
    1,
  ],
  [
    'conf.cloud_recording_started',
    { memid: 'H' },
    ({ recording }) => [recording.cloud.value, recording.isNoticeOpen.value].join(),
    'unRecord,false',
    'recording,true',
  ],
  // the service may start a recording by itself
  ['conf.cloud_recording_started', {}, ({ recording }) => recording.isNoticeOpen.value, false, true],
  ['conf.cloud_recording_paused', {}, ({ recording }) => recording.cloud.value, 'unRecord', 'pause'],
  ['conf.local_recording_started', {}, ({ recording }) => recording.isNoticeOpen.value, false, true],
  ['conf.group_start', { start_time: 5 }, ({ groups }) => groups.group.value?.state, 2, 3],
  ['conf.group_close', {}, ({ groups }) => groups.group.value?.state, 2, 1],
  [
    'conf.group_info_add',
    { uuid: 'K', name: '二组' },
    ({ groups }) => groups.getGroupInfo('K')?.name,
    undefined,
    '二组',
  ],
  [
    'conf.group_info_update',
    { uuid: 'G', name: '新名' },
    ({ groups }) => groups.getGroupInfo('G')?.name,
    '一组',
    '新名',
  ],
  ['conf.group_info_del', { uuid: 'G' }, ({ groups }) => groups.getGroupInfo('G')?.name, '一组', undefined],
])('applies %s %j', (event, payload, read, before, after) => {
  const { meeting, push } = createMeeting();
  expect(read(meeting)).toBe(before);
  push(event, payload, { seq: 1 });
  expect(read(meeting)).toBe(after);
});

test.each<[event: string, payload: object, emitted: string[]]>([
  ['request.unmute', {}, ['HostRequest mic']],
  ['request.open_video', {}, ['HostRequest camera']],
  ['conf.chat_msg', { chat_msgs: [{ msg_to_type: 1 }, { msg_to_type: 3 }] }, ['ReceiveChat', 'ReceiveChat']],
  ['conf.group_broadcast', { chat_msgs: [{}] }, ['ReceiveBroadcast']],
  ['conf.whiteboard_change', { draw_info: 'd' }, ['WhiteboardChange d']],
  ['request.host_join_group', { uuid: 'G' }, ['MeetingGroupInviteHost']],
  ['request.host_join_group', { uuid: 'unknown' }, []],
  // the host is already in this group
  ['request.host_join_group', { uuid: 'U' }, []],
  ['user.invite_mtc_success', { invite_memid: 'self' }, ['notice']],
  ['user.invite_mtc_success', { invite_memid: 'A' }, []],
  ['made.up', {}, []],
])('for %s %j, emits %j', (event, payload, expected) => {
  const { events, push } = createMeeting();
  push(event, payload);
  expect(events.map(([name, value]) => (typeof value === 'string' ? `${name} ${value}` : name))).toEqual(
    expected,
  );
});

test('mutes everyone except the host', () => {
  const { meeting, mute, push } = createMeeting();
  push('require.mute', {});
  expect(mute).toHaveBeenCalledTimes(1);
  meeting.selfMember.update({ role: 1 });
  push('conf.setting_changed', { settings: { is_mute_all: 1 } }, { seq: 1 });
  expect(mute).toHaveBeenCalledTimes(1);
});

test('skips invalid messages and those of other meetings, and applies the next one', () => {
  const { meeting, push } = createMeeting();
  push('user.name_changed', { memlist: [{ memid: 'A', username: 5 }] }, { mem_seq: 1 });
  push('user.name_changed', memlistWith('A', { username: '别处' }), { mem_seq: 2, uuid: 'another' });
  push('conf.ended', {}, { uuid: 'another' });
  push('user.name_changed', memlistWith('A', { username: '乙' }), { mem_seq: 2 });
  expect(meeting.members.getMemberModel('A')?.username).toBe('乙');
  expect(meeting.signal.aborted).toBe(false);
});
