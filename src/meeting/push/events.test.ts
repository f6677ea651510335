import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CreateMeetModel } from '../../api/records/meeting';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import type { Meeting } from '../Meeting';
import { aMeeting, fakeRoomClient } from '../testing';

/** However busy the machine is, all is taken at once. */
beforeEach(() => void new TestTime());
afterEach(() => clock.use());

const groups = { state: 2, group_list_info: [{ uuid: 'G', name: '一组' }, { uuid: 'U' }] };

/** Somebody attends a meeting with the host H, the co-host C and A; W waits. */
function running(conf: CreateMeetModel = {}) {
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
  const moments: unknown[][] = vi.spyOn(meeting.events, 'emit').mock.calls;
  const tell = (event: string, payload: object, numbers: object = {}) =>
    meeting.inbox.receive([{ event, uuid: 'U', payload: JSON.parse(JSON.stringify(payload)), ...numbers }]);
  return { meeting, moments, mute, tell };
}

const ids = (members: readonly { memid: string }[]) => members.map(({ memid }) => memid).join('');
const one = (memid: string, change: object) => ({ memlist: [{ memid, ...change }] });
const member = (memid: string, key: 'username' | 'group_uuid' | 'audio_status') => (meeting: Meeting) =>
  meeting.members.getMemberModel(memid)?.[key];

type Case = [
  event: string,
  payload: object,
  look: (meeting: Meeting) => unknown,
  before: unknown,
  after: unknown,
];

test.each<Case>([
  ['user.joined', one('B', {}), ({ members }) => ids(members.memberList.value), 'selfHCA', 'selfHCAB'],
  ['user.left', one('H', {}), ({ members }) => members.hostMember.value?.memid, 'H', undefined],
  [
    'user.joined_waiting_room',
    { memlist: [{ memid: 'V' }, { memid: 'W' }] },
    ({ waitingRoom }) => ids(waitingRoom.waitingMembers.value),
    'W',
    'WV',
  ],
  [
    'user.left_waiting_room',
    one('W', {}),
    ({ waitingRoom }) => ids(waitingRoom.waitingMembers.value),
    'W',
    '',
  ],
  [
    'user.role_changed',
    one('A', { role: 1 }),
    ({ members }) => ids(members.memberList.value),
    'selfHCA',
    'selfACH',
  ],
  ['user.role_changed', one('C', { role: 3 }), ({ members }) => ids(members.coHostList.value), 'C', ''],
  ['user.handsup', one('A', { mem_type: 1 }), ({ members }) => ids(members.handsUpMembers.value), 'C', 'CA'],
  ['user.handsup', one('A', { mem_type: 3 }), ({ members }) => ids(members.handsUpMembers.value), 'C', 'C'],
  ['user.handsdown', one('C', { mem_type: 1 }), ({ members }) => ids(members.handsUpMembers.value), 'C', ''],
  ['user.name_changed', one('A', { username: '乙' }), member('A', 'username'), '甲', '乙'],
  ['user.audio_changed', one('A', { audio_status: 1 }), member('A', 'audio_status'), 0, 1],
  [
    'user.video_changed',
    one('A', { video_status: 1 }),
    ({ members }) => members.anyCameraOpen.value,
    false,
    true,
  ],
  [
    'user.spotlight_changed',
    one('A', { is_spotlight: 1, spotlight_seq: 1 }),
    ({ members }) => members.mainMember.value.memid,
    'self',
    'A',
  ],
  [
    'user.share_started',
    one('A', { share_status: 1, share_type: 2 }),
    ({ share }) => [share.shareState.value, share.sharePeer.value?.memid].join(),
    'none,',
    'remote,A',
  ],
  ['conf.group_move', { memid: 'A', uuid: 'G' }, member('A', 'group_uuid'), '', 'G'],
])('%s %j', (event, payload, look, before, after) => {
  const { meeting, tell } = running();
  expect(look(meeting)).toBe(before);
  tell(event, payload, { mem_seq: 1 });
  expect(look(meeting)).toBe(after);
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
])('%s %j', (event, payload, look, before, after) => {
  const { meeting, tell } = running();
  expect(look(meeting)).toBe(before);
  tell(event, payload, { seq: 1 });
  expect(look(meeting)).toBe(after);
});

test.each<[event: string, payload: object, moments: string[]]>([
  ['request.unmute', {}, ['HostRequest mic']],
  ['request.open_video', {}, ['HostRequest camera']],
  ['conf.chat_msg', { chat_msgs: [{ msg_to_type: 1 }, { msg_to_type: 3 }] }, ['ReceiveChat', 'ReceiveChat']],
  ['conf.group_broadcast', { chat_msgs: [{}] }, ['ReceiveBroadcast']],
  ['conf.whiteboard_change', { draw_info: 'd' }, ['WhiteboardChange d']],
  ['request.host_join_group', { uuid: 'G' }, ['MeetingGroupInviteHost']],
  ['request.host_join_group', { uuid: 'unknown' }, []],
  // from where the person is
  ['request.host_join_group', { uuid: 'U' }, []],
  ['user.invite_mtc_success', { invite_memid: 'self' }, ['notice']],
  ['user.invite_mtc_success', { invite_memid: 'A' }, []],
  ['made.up', {}, []],
])('%s %j tells %j', (event, payload, expected) => {
  const { moments, tell } = running();
  tell(event, payload);
  expect(moments.map(([name, value]) => (typeof value === 'string' ? `${name} ${value}` : name))).toEqual(
    expected,
  );
});

test('the host mutes everybody but itself', () => {
  const { meeting, mute, tell } = running();
  tell('require.mute', {});
  expect(mute).toHaveBeenCalledTimes(1);
  meeting.selfMember.update({ role: 1 });
  tell('conf.setting_changed', { settings: { is_mute_all: 1 } }, { seq: 1 });
  expect(mute).toHaveBeenCalledTimes(1);
});

test('what cannot be read or belongs elsewhere is skipped, and the next message counts', () => {
  const { meeting, tell } = running();
  tell('user.name_changed', { memlist: [{ memid: 'A', username: 5 }] }, { mem_seq: 1 });
  tell('user.name_changed', one('A', { username: '别处' }), { mem_seq: 2, uuid: 'another' });
  tell('conf.ended', {}, { uuid: 'another' });
  tell('user.name_changed', one('A', { username: '乙' }), { mem_seq: 2 });
  expect(meeting.members.getMemberModel('A')?.username).toBe('乙');
  expect(meeting.signal.aborted).toBe(false);
});
