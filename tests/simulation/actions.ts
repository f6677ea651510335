import { GroupMode, GroupState } from '../../src/api/records/meeting';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Member } from '../../src/meeting/Member';
import { type Media, media } from './ExpectedMedia';
import { rareActions } from './rareActions';
import type { SeededRandom } from './SeededRandom';
import type { SimulatedUser } from './SimulatedUser';
import { WeightedTable } from './WeightedTable';
import { waitingRoomActions } from './waitingRoomActions';

export interface Action {
  /** How often the action is chosen, compared to the others of its table. */
  weight: number;
  /** Which members can do this. By default, all can. */
  by?: 'isHost' | 'isLeading';
  /** Returns what the user has done, or `undefined` if the action isn't possible now. */
  do(meeting: Meeting, user: SimulatedUser, random: SeededRandom): string | undefined;
}

/** Switches a device on or off, and notes whether it should be on. */
function toggleDevice(what: 'mic' | 'camera', { own }: Meeting, user: SimulatedUser) {
  // a user who is joining another meeting has already chosen the devices for that
  if (user.isJoining) return undefined;
  const isOn = (what === 'mic' ? own.isMicWanted : own.isCameraWanted).peek();
  const { wanted } = user.expectedMedia;
  if (isOn) wanted.delete(what);
  else user.expectedMedia.turnOn(what, user.simulation.time.elapsed());
  const switched = what === 'mic' ? own.controlMyMic(!isOn) : own.controlMyVideo(!isOn);
  // if this fails, the application tells the user that the device is off
  void switched.then(({ ok }) => ok || wanted.delete(what));
  return `${what} ${isOn ? 'off' : 'on'}`;
}

/** An action that concerns another member, who is chosen at random. */
const withOtherMember =
  (what: string, run: (meeting: Meeting, other: Member) => unknown): Action['do'] =>
  (meeting, _, random) => {
    const others = meeting.members.memberList.peek().filter(({ isSelf }) => !isSelf);
    if (!others.length) return undefined;
    const other = random.pick(others);
    void run(meeting, other);
    return `${what} ${other.username}`;
  };

/** The settings that hosts change, with their possible values. */
export const SETTINGS = {
  is_lock: [0, 1],
  is_enable_waiting_room: [0, 1],
  is_allow_unmute_self: [0, 1],
  is_allow_open_video_self: [0, 1],
  is_allow_rename_self: [0, 1],
  share_priviledge_type: [1, 2, 3],
};

let privateMessageCount = 0;
const chatPrivately = ({ chat, selfMember }: Meeting, other: Member) =>
  chat.sendChatMessage(
    `only for ${selfMember.userid} and ${other.userid}: ${++privateMessageCount}`,
    1,
    other,
  );

const actions = new WeightedTable<Action>('action', {
  toggleMicrophone: { weight: 14, do: (meeting, user) => toggleDevice('mic', meeting, user) },
  toggleCamera: { weight: 9, do: (meeting, user) => toggleDevice('camera', meeting, user) },
  share: {
    weight: 8,
    do({ share }) {
      const isOn = share.isWanted.peek();
      void (isOn ? share.stopSharing() : share.startScreenSharing(async () => true));
      return isOn ? 'stops sharing' : 'shares';
    },
  },
  chat: {
    weight: 6,
    do({ chat }, { name }, random) {
      const text = `${name} ${random.below(1_000_000)}`;
      void chat.sendChatMessage(text, 1);
      return `writes ${text}`;
    },
  },
  chatPrivately: { weight: 4, do: withOtherMember('writes privately to', chatPrivately) },
  toggleHand: {
    weight: 4,
    do({ operations, selfMember }) {
      void operations.memberHandleUp(!selfMember.isHandUp, '');
      return 'raises or lowers a hand';
    },
  },
  rename: {
    weight: 3,
    do({ operations }, { name }, random) {
      void operations.changeMyName(`${name}${random.below(1000)}`);
      return 'renames';
    },
  },
  leave: {
    weight: 3,
    do(_, user) {
      user.leave();
      return 'leaves';
    },
  },
  changeRoom: {
    weight: 14,
    do({ groups }, _, random) {
      const { state, group_list_info } = groups.group.peek();
      if (!groups.isMainMeeting.peek()) {
        void groups.leaveGroup();
        return 'leaves the group';
      }
      if (state !== GroupState.running || !group_list_info.length) return undefined;
      // a host prefers a group that has invited them
      const [inviting] = groups.groupInviteList.peek();
      const group = inviting ?? groups.getSelfGroupInfo.peek() ?? random.pick(group_list_info);
      void groups.joinGroup(group);
      return `joins ${group.name}`;
    },
  },
  moveToGroup: {
    weight: 8,
    by: 'isHost',
    do(meeting, user, random) {
      const { groups } = meeting;
      const { state, group_list_info } = groups.group.peek();
      if (state !== GroupState.running || !group_list_info.length) return undefined;
      const { uuid: to, name } = random.pick(group_list_info);
      const move = withOtherMember(`moves into ${name}:`, (_, { memid, group_uuid }) =>
        groups.moveMeetingGroupMembers([memid], { from: group_uuid || undefined, to }),
      );
      return move(meeting, user, random);
    },
  },
  takeHostRoleBack: {
    weight: 6,
    do(meeting, user, random) {
      const { operations, selfMember, meetingInfo } = meeting;
      if (meetingInfo.peek().creator !== selfMember.userid) return undefined;
      if (selfMember.isHost)
        return withOtherMember('makes host for 5 s:', async (_, other) => {
          await operations.makeHost(other);
          await user.device.time.sleep(5000);
          if (!meeting.isLeaving) void operations.takeBackHost();
        })(meeting, user, random);
      void operations.takeBackHost();
      return 'takes the host role back';
    },
  },
  changeGroups: {
    weight: 11,
    by: 'isHost',
    do({ groups }, _, random) {
      const { state } = groups.group.peek();
      if (state === GroupState.running) {
        void groups.endMeetingGroup();
        return 'ends the groups';
      }
      if (state === GroupState.created) {
        void groups.startMeetingGroup();
        return 'starts the groups';
      }
      // groups can be created only in the main meeting
      if (!groups.isMainMeeting.peek()) return undefined;
      void groups.createMeetingGroup(2, GroupMode.automatic, random.below(2) === 0);
      return 'creates groups';
    },
  },
  moveToWaitingRoom: {
    weight: 10,
    by: 'isHost',
    do: withOtherMember('moves to the waiting room:', ({ operations }, other) =>
      operations.moveToWaitingRoom(other),
    ),
  },
  changeSetting: {
    weight: 8,
    by: 'isLeading',
    do({ operations }, _, random) {
      const [key, values] = random.pick(Object.entries(SETTINGS));
      const value = random.pick(values);
      void operations.updateMeetingSetting({ [key]: value });
      return `sets ${key} to ${value}`;
    },
  },
  record: {
    weight: 12,
    by: 'isLeading',
    do({ operations, recording }, user, random) {
      const state = recording.cloud.peek();
      if (state === 'unRecord') {
        void user.startRecording();
        return 'starts recording';
      }
      if (random.below(2)) {
        void operations.cloudRecordStop();
        return 'stops recording';
      }
      if (state === 'pause') void operations.cloudRecordContinue();
      else void operations.cloudRecordPause();
      return state === 'pause' ? 'resumes recording' : 'pauses recording';
    },
  },
  mute: {
    weight: 6,
    by: 'isLeading',
    do: withOtherMember('mutes', ({ operations }, other) => operations.setupMemberAudioStatus(true, other)),
  },
  askToSpeak: {
    weight: 3,
    by: 'isLeading',
    do: withOtherMember('asks to unmute:', ({ operations }, other) =>
      operations.setupMemberAudioStatus(false, other),
    ),
  },
  endCamera: {
    weight: 3,
    by: 'isLeading',
    do: withOtherMember('switches off the camera of', ({ operations }, other) =>
      operations.setupMemberVideoStatus(true, other),
    ),
  },
  endShare: {
    weight: 2,
    by: 'isLeading',
    do: withOtherMember('ends the share of', ({ operations }, other) => operations.closeMemberShare(other)),
  },
  spotlight: {
    weight: 2,
    by: 'isLeading',
    do: withOtherMember('starts or ends the spotlight on', ({ operations }, other) =>
      operations.setupSpotlightedVideo(other.is_spotlight !== 1, other),
    ),
  },
  muteAll: {
    weight: 3,
    by: 'isHost',
    do({ operations, settings }) {
      const isMuted = settings.peek().is_mute_all === 1;
      void operations.setupAllMute(!isMuted);
      return isMuted ? 'allows all to unmute' : 'mutes all';
    },
  },
  makeHost: {
    weight: 4,
    by: 'isHost',
    do: withOtherMember('makes host:', ({ operations }, other) => operations.makeHost(other)),
  },
  leaveAsHost: {
    weight: 2,
    by: 'isHost',
    do: (meeting, user, random) =>
      withOtherMember('leaves after making host:', async ({ operations }, other) => {
        await operations.makeHost(other);
        user.leave();
      })(meeting, user, random),
  },
  coHost: {
    weight: 4,
    by: 'isHost',
    do: withOtherMember('changes the co-host role of', ({ operations }, other) =>
      other.isCoHost ? operations.revokeCoHost(other) : operations.makeCoHost(other),
    ),
  },
  remove: {
    weight: 3,
    by: 'isLeading',
    do: withOtherMember('removes', ({ operations }, other) => operations.removeMember(other, true)),
  },
  end: {
    weight: 1,
    by: 'isHost',
    do(meeting) {
      void meeting.endMeeting();
      return 'ends the meeting';
    },
  },
});
const waitingRoomTable = new WeightedTable<Action>('waiting room action', waitingRoomActions);
const rareTable = new WeightedTable<Action>('rare action', rareActions);
/** How often to choose another action if one isn't possible. */
const MAX_TRIES = 3;

/** Lets the user do something: outside of a meeting they join it. Returns what they have done, if anything. */
export function runAction(user: SimulatedUser, password: string, random: SeededRandom): string | undefined {
  const { meeting } = user;
  if (user.device.time.isAsleep) return undefined;
  if (!meeting || user.isOutside) {
    if (user.isJoining) return undefined;
    const devicesOn: Media[] = media.filter((what) => what !== 'screen' && random.below(2));
    user.join(password, devicesOn);
    return `joins with ${devicesOn.join(' and ') || 'nothing'} on`;
  }
  if (meeting.stage.peek().name === 'connecting') {
    if (random.below(3)) return undefined;
    meeting.cancelConnecting();
    return 'cancels the join';
  }
  if (meeting.stage.peek().name === 'waitingRoom') {
    if (random.below(4)) return undefined;
    void meeting.chat.waitRoomToHostSendChatMessage(`may I come in? ${random.below(1_000_000)}`);
    return 'writes to the host';
  }
  const hasWaitingMembers =
    meeting.selfMember.isLeading && meeting.waitingRoom.waitingMembers.peek().length > 0;
  const table =
    hasWaitingMembers && random.below(2) ? waitingRoomTable : random.below(3) ? actions : rareTable;
  let done: string | undefined;
  for (let tries = 0; tries < MAX_TRIES && !done; tries++)
    done = table.run(random, ({ by, do: act }) =>
      by && !meeting.selfMember[by] ? undefined : act(meeting, user, random),
    );
  return done;
}
