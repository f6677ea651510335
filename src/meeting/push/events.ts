import { GroupState, type MeetGroupInfo } from '../../api/records/meeting';
import { type MemberDataModel, MemType } from '../../api/records/member';
import { logger } from '../../core/log';
import type { Meeting } from '../Meeting';
import type { MeetingSession } from '../MeetingSession';
import { findEndedRoom, isListed, syncMembership } from '../membership';
import { followPhoneCameras } from '../phoneCameras';
import { reloadTwice } from '../reload';
import { randomDelay } from '../retry';
import { changeRoles } from '../roles';
import type { Sequence } from './Inbox';
import { type MessageDataModel, memidsOf, Payload } from './message';

const log = logger('push');

/** Applies an event. `uuid` is that of the message's room, if it names one. */
type Handler = (meeting: Meeting, payload: Payload, uuid?: string) => unknown;

const ignore = () => {};

/** Updates fields of the members in the payload. `undefined` leaves a field unchanged. */
const updatingMembers =
  (change: (record: MemberDataModel) => MemberDataModel): Handler =>
  ({ members }, { memlist = [] }) =>
    members.update(memlist.map((record) => ({ memid: record.memid, ...change(record) })));

/** Handles the event only if the message names the current room. */
const ofCurrentRoom =
  (handler: Handler): Handler =>
  (meeting, payload, uuid) =>
    uuid === meeting.uuid && handler(meeting, payload);

/**
 * Returns the current room if a move is for the user's current member id or for a new one, which the service may have
 * given them. Returns `undefined` if the move is out of date.
 */
async function roomToMoveFrom({ switcher, ownMemids }: MeetingSession, memid: string) {
  for (;;) {
    const room = switcher.room.value!;
    if (memid === room.selfMember.memid) return room;
    if (ownMemids.has(memid) || (await isListed(room))) return undefined;
    if (room === switcher.room.value) return room;
    // the user has joined another room during the request, so check again
  }
}

/** Handles messages that the host has moved the user. If one is incomplete, asks the service where the user is. */
const movingUser =
  (move: Handler): Handler =>
  (meeting, payload) => {
    const { conf, mem, join_param } = payload;
    const { uuid, groups, meetingSession } = meeting;
    const memid = mem?.memid;
    if (!conf?.uuid || !memid || join_param?.join_type === undefined) return syncMembership(meeting, 'moved');
    const isOfMeeting = [uuid, groups.mainUuid].includes(conf.uuid) || groups.getGroupInfo(conf.uuid);
    if (!isOfMeeting) return log.warning('ignored a move to another meeting');
    return meetingSession.moveQueue(async () => {
      const room = await roomToMoveFrom(meetingSession, memid);
      if (room) await move(room, payload);
      else log.warning('ignored a move of an earlier member');
    });
  };

const updatingGroups =
  (change: (list: MeetGroupInfo[], group: MeetGroupInfo) => MeetGroupInfo[]): Handler =>
  ({ groups, events }, { uuid, name }) => {
    if (!uuid) return;
    groups.changeList((list) => change(list, { uuid, name }));
    events.emit('MeetingGroupOrGroupMemberChange');
  };

const markGroupsStarted: Handler = ({ groups, events }, { start_time }) => {
  groups.changeState({ state: GroupState.running, start_time });
  events.emit('MeetingGroupOrGroupMemberChange');
  events.emit('MeetingGroupDiscussionStart', groups.getSelfGroupInfo.value);
};

const meetingEvents: Record<string, Handler> = {
  'conf.soon_end': (meeting) => meeting.warnOfTimeout(),
  'conf.created': ignore,
  'conf.started': ignore,
  'conf.failed': ignore,
  'conf.cloud_recording_started': ({ recording }, { memid }) => recording.cloudStarted(memid),
  'conf.cloud_recording_paused': ({ recording }) => recording.cloudPaused(),
  'conf.cloud_recording_resumed': ({ recording }) => recording.cloudResumed(),
  'conf.cloud_recording_stoped': ({ recording }) => recording.cloudStopped(),
  'conf.local_recording_started': ({ recording }) => recording.localChanged(1),
  'conf.local_recording_stoped': ({ recording }) => recording.localChanged(-1),
  'conf.setting_changed': (meeting, { settings = {} }) => meeting.changeSettings(settings),
  'conf.group_open': (meeting) => void reloadTwice(meeting),
  'conf.group_open_start': (meeting, payload) =>
    void reloadTwice(meeting).then(() => {
      // the groups may have ended during the reload
      if (meeting.groups.group.value.state === GroupState.running) markGroupsStarted(meeting, payload);
    }),
  'conf.group_start': markGroupsStarted,
  'conf.group_close': ({ groups }) => groups.markEnded(),
  'conf.group_info_add': updatingGroups((list, group) => [...list, group]),
  'conf.group_info_update': updatingGroups((list, group) =>
    list.map((other) => (other.uuid === group.uuid ? { ...other, name: group.name } : other)),
  ),
  'conf.group_info_del': updatingGroups((list, group) => list.filter(({ uuid }) => uuid !== group.uuid)),
};

const memberEvents: Record<string, Handler> = {
  'user.joined': ({ members, invitations, events }, { memlist = [] }) => {
    invitations.removeArrived(memlist);
    const joined = members.add(memlist);
    for (const member of joined) events.emit('memberJoined', member);
  },
  'user.left': (meeting, payload) => {
    const memids = memidsOf(payload);
    meeting.members.remove(memids);
    // other members would go on hearing the user until the SFU closes the connection
    if (memids.includes(meeting.selfMember.memid)) void checkOwnLeaving(meeting);
  },
  'user.joined_waiting_room': ({ waitingRoom }, { memlist = [] }) => waitingRoom.add(memlist),
  'user.left_waiting_room': ({ waitingRoom }, payload) => waitingRoom.remove(memidsOf(payload)),
  'user.role_changed': (meeting, { memlist = [] }) => {
    changeRoles(meeting, memlist);
    meeting.events.emit('MeetingGroupOrGroupMemberChange');
  },
  'user.handsup': updatingMembers(({ mem_type, handsup_reason = '' }) =>
    mem_type === MemType.meeting ? { is_handsup: 1, handsup_reason } : {},
  ),
  'user.handsdown': updatingMembers(({ mem_type }) =>
    mem_type === MemType.meeting ? { is_handsup: 0, handsup_reason: '' } : {},
  ),
  'user.name_changed': (meeting, payload) => {
    updatingMembers(({ username }) => ({ username }))(meeting, payload);
    if (memidsOf(payload).includes(meeting.selfMember.memid)) {
      void meeting.roomClient.engine.changeDisplayName(meeting.selfMember.username);
    }
    const { isMainMeeting, group } = meeting.groups;
    if (!isMainMeeting.value || group.value.state === GroupState.running) {
      meeting.events.emit('MeetingGroupOrGroupMemberChange');
    }
  },
  'user.audio_changed': updatingMembers(({ audio_status, audio_type }) => ({ audio_status, audio_type })),
  'user.video_changed': (meeting, payload) => {
    updatingMembers(({ video_status, video_type }) => ({ video_status, video_type }))(meeting, payload);
    followPhoneCameras(meeting, payload.memlist ?? []);
  },
  'user.share_started': (meeting, payload) => {
    updatingMembers(shareChange)(meeting, payload);
    meeting.members.shareLast(memidsOf(payload));
    // the next message may be that they have stopped, so wait until all queued ones are applied
    void meeting.inbox.run('mem_seq', async () => meeting.share.yieldToLaterShare());
  },
  'user.share_stoped': (meeting, payload) => {
    // the message may still contain the status of a running share
    updatingMembers((record) => ({ ...shareChange(record), share_status: 0 }))(meeting, payload);
    // another member has taken over
    if (memidsOf(payload).includes(meeting.selfMember.memid)) meeting.share.yieldToLaterShare();
  },
  'user.share_paused': updatingMembers(({ share_status, share_type }) => ({ share_status, share_type })),
  'user.share_resumed': updatingMembers(({ share_status, share_type }) => ({ share_status, share_type })),
  'user.share_param_changed': ignore,
  'user.spotlight_changed': updatingMembers(({ is_spotlight, spotlight_seq }) => ({
    is_spotlight,
    spotlight_seq,
  })),
  'user.setting_changed': ({ members }, { memid, settings }) =>
    members.update([{ memid, is_allow_whiteboard_change: settings?.is_allow_whiteboard_change }]),
  'conf.group_move': ({ members, groups, events, selfMember }, { memid, uuid = '' }) => {
    if (!memid) return;
    const group_uuid = uuid === groups.mainUuid ? '' : uuid;
    members.update([{ memid, group_uuid }]);
    events.emit('MeetingGroupOrGroupMemberChange');
    if (memid !== selfMember.memid) return;
    const group = (selfMember.isHost ? groups.getSelfGroupInfo : groups.isNeedShowJoinGroupDiscussion).value;
    if (group) events.emit('MeetingGroupDiscussionStart', group);
  },
  'conf.group_load_mem': (meeting) => void reloadTwice(meeting),
  'require.join_live_room': ignore,
  'require.rejoin_meeting': ignore,
};

/** The service says that the user has left. It may have moved many members at once, who all get this message. */
async function checkOwnLeaving(meeting: Meeting) {
  if ((await randomDelay(meeting)) && !meeting.isLeaving) await syncMembership(meeting, 'user left');
}

/** The right to annotate ends with each share. */
function shareChange({ share_status, share_type }: MemberDataModel) {
  return { share_status, share_type, is_allow_whiteboard_change: 0 };
}

const unnumberedEvents: Record<string, Handler> = {
  // during a join, the message may be about an earlier meeting with the same number
  'conf.ended': (meeting, _, uuid) => {
    if (meeting.isConnecting || meeting.isLeaving) return syncMembership(meeting);
    if (uuid && uuid === meeting.groups.mainUuid) return meeting.ended();
    return uuid ? syncMembership(meeting, 'room ended') : findEndedRoom(meeting);
  },
  'conf.whiteboard_change': ofCurrentRoom(
    ({ events }, { draw_info }) => draw_info && events.emit('WhiteboardChange', draw_info),
  ),
  'conf.chat_msg': ({ uuid: here, chat }, { chat_msgs = [] }, uuid) => chat.receive(chat_msgs, uuid === here),
  'conf.group_broadcast': ofCurrentRoom(({ selfMember, groups, events }, { chat_msgs = [] }) => {
    for (const { content } of selfMember.isHost ? [] : chat_msgs) {
      groups.addBroadcast(content?.msg ?? '');
      events.emit('ReceiveBroadcast');
    }
  }),
  'conf.group_mem_change': ({ events }) => events.emit('MeetingGroupOrGroupMemberChange'),
  'request.host_join_group': ofCurrentRoom(({ uuid: here, groups, events }, { uuid = '' }) => {
    if (uuid === here || !groups.getGroupInfo(uuid)) return;
    groups.addHostInvitation(uuid);
    events.emit('MeetingGroupInviteHost');
  }),
  'require.mute': ({ own }) => own.onHostRequireMute(),
  'request.unmute': ({ own }) => own.onHostRequestOpenMic(),
  'require.off_video': ({ own }) => own.onHostRequireOffVideo(),
  'request.open_video': ({ own }) => own.onHostRequestOpenVideo(),
  'require.kickout': (meeting) => meeting.hostKickOutMeeting(),
  'require.stop_share': ({ share }) => share.endByOthers(),
  'require.join_meeting': movingUser((meeting, reply) => meeting.hostRequireJoinMeeting(reply)),
  'require.join_waiting_room': movingUser((meeting, reply) => meeting.hostRequireJoinWaitingRoom(reply)),
  'tel_invite.fail': ({ invitations }, { called, fail_reason = '' }) =>
    invitations.failed(called, fail_reason),
  'user.invite_mtc_success': (meeting, { invite_memid, invite_id }) => {
    if (invite_memid !== meeting.selfMember.memid) return;
    meeting.tell('会议室连接成功', 'complete');
    meeting.invitations.roomSystemAnswered(invite_id, true);
  },
  'user.invite_mtc_fail': (meeting, { invite_memid, invite_id }) => {
    if (invite_memid === meeting.selfMember.memid) meeting.invitations.roomSystemAnswered(invite_id, false);
  },
  ws_logout: ignore,
};

/** All push events by their sequence. */
const handlers = {
  seq: new Map(Object.entries(meetingEvents)),
  mem_seq: new Map(Object.entries(memberEvents)),
  none: new Map(Object.entries(unnumberedEvents)),
};

/**
 * Events that are also applied if they name another room of the meeting. Example: a call that the user has started
 * before they moved to a group fails.
 */
const EVENTS_OF_ALL_ROOMS = [
  'conf.chat_msg',
  'tel_invite.fail',
  'user.invite_mtc_success',
  'user.invite_mtc_fail',
  'require.mute',
  'require.off_video',
];

export function applyEvent(
  meeting: Meeting,
  { event = '', payload, uuid }: MessageDataModel,
  sequence?: Sequence,
) {
  const handler = handlers[sequence ?? 'none'].get(event);
  if (!handler) return log.warning(`unknown push event ${event}`);
  const rooms = [undefined, meeting.uuid, meeting.groups.mainUuid];
  if (!rooms.includes(uuid) && !EVENTS_OF_ALL_ROOMS.includes(event))
    return log.warning(`ignored ${event} of another meeting`);
  return handler(meeting, Payload.read(payload ?? {}), uuid);
}
