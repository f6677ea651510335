import { GroupMode, GroupState } from '../../src/api/records/meeting';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Member } from '../../src/meeting/Member';
import { type Media, media } from './ExpectedMedia';
import { rarerActions } from './rarerActions';
import type { SeededRandom } from './SeededRandom';
import type { SimulatedUser } from './SimulatedUser';
import { WeightedTable } from './WeightedTable';
import { waitingRoomActions } from './waitingRoomActions';

export interface Action {
  /** How often, beside the others. */
  weight: number;
  /** Only these can. */
  by?: 'isHost' | 'isLeading';
  /** Answers what was done, and nothing where it makes no sense. */
  do(meeting: Meeting, user: SimulatedUser, random: SeededRandom): string | undefined;
}

/** Turns something on or off, and takes note of what the user knows then. */
function toggle(what: 'mic' | 'camera', { own }: Meeting, user: SimulatedUser) {
  const isOn = (what === 'mic' ? own.isMicWanted : own.isCameraWanted).peek();
  const { wanted } = user.expectedMedia;
  if (isOn) wanted.delete(what);
  else user.expectedMedia.turnOn(what, user.simulation.time.elapsed());
  const turned = what === 'mic' ? own.controlMyMic(!isOn) : own.controlMyVideo(!isOn);
  // whoever reads that it failed knows that it is off
  void turned.then(({ ok }) => ok || wanted.delete(what));
  return `${what} ${isOn ? 'off' : 'on'}`;
}

const withSomebody =
  (what: string, run: (meeting: Meeting, other: Member) => unknown): Action['do'] =>
  (meeting, _, random) => {
    const others = meeting.members.memberList.peek().filter(({ isSelf }) => !isSelf);
    if (!others.length) return undefined;
    const other = random.pick(others);
    void run(meeting, other);
    return `${what} ${other.username}`;
  };

/** What hosts set, and to what. */
export const SETTINGS = {
  is_lock: [0, 1],
  is_enable_waiting_room: [0, 1],
  is_allow_unmute_self: [0, 1],
  is_allow_open_video_self: [0, 1],
  is_allow_rename_self: [0, 1],
  share_priviledge_type: [1, 2, 3],
};

let privateMessageCount = 0;
const onlyFor = ({ chat, selfMember }: Meeting, other: Member) =>
  chat.sendChatMessage(
    `only for ${selfMember.userid} and ${other.userid}: ${++privateMessageCount}`,
    1,
    other,
  );

const actions = new WeightedTable<Action>('action', {
  speak: { weight: 14, do: (meeting, user) => toggle('mic', meeting, user) },
  film: { weight: 9, do: (meeting, user) => toggle('camera', meeting, user) },
  share: {
    weight: 8,
    do({ share }) {
      const isOn = share.isWanted.peek();
      void (isOn ? share.stopSharing() : share.startScreenSharing(async () => true));
      return isOn ? 'stops sharing' : 'shares';
    },
  },
  write: {
    weight: 6,
    do({ chat }, { name }, random) {
      const word = `${name} ${random.below(1_000_000)}`;
      void chat.sendChatMessage(word, 1);
      return `writes ${word}`;
    },
  },
  whisper: { weight: 4, do: withSomebody('whispers to', onlyFor) },
  hand: {
    weight: 4,
    do({ operations, selfMember }) {
      void operations.memberHandleUp(!selfMember.isHandUp, '');
      return 'hand up or down';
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
  visit: {
    weight: 14,
    do({ groups }, _, random) {
      const { state, group_list_info } = groups.group.peek();
      if (!groups.isMainMeeting.peek()) {
        void groups.leaveGroup();
        return 'leaves the group';
      }
      if (state !== GroupState.running || !group_list_info.length) return undefined;
      // the host joins the group that has invited them
      const [calling] = groups.groupInviteList.peek();
      const group = calling ?? groups.getSelfGroupInfo.peek() ?? random.pick(group_list_info);
      void groups.joinGroup(group);
      return `joins ${group.name}`;
    },
  },
  move: {
    weight: 8,
    by: 'isHost',
    do(meeting, user, random) {
      const { groups } = meeting;
      const { state, group_list_info } = groups.group.peek();
      if (state !== GroupState.running || !group_list_info.length) return undefined;
      const { uuid: to, name } = random.pick(group_list_info);
      const move = withSomebody(`moves to ${name}`, (_, { memid, group_uuid }) =>
        groups.moveMeetingGroupMembers([memid], { from: group_uuid || undefined, to }),
      );
      return move(meeting, user, random);
    },
  },
  takeBack: {
    weight: 6,
    do(meeting, user, random) {
      const { operations, selfMember, meetingInfo } = meeting;
      if (meetingInfo.peek().creator !== selfMember.userid) return undefined;
      if (selfMember.isHost)
        return withSomebody('lends the host to', async (_, other) => {
          await operations.makeHost(other);
          await user.device.time.sleep(5000);
          if (!meeting.isLeaving) void operations.takeBackHost();
        })(meeting, user, random);
      void operations.takeBackHost();
      return 'takes the host back';
    },
  },
  discuss: {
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
    do: withSomebody('moves to the waiting room', ({ operations }, other) =>
      operations.moveToWaitingRoom(other),
    ),
  },
  set: {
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
    do: withSomebody('mutes', ({ operations }, other) => operations.setupMemberAudioStatus(true, other)),
  },
  askToSpeak: {
    weight: 3,
    by: 'isLeading',
    do: withSomebody('asks to speak', ({ operations }, other) =>
      operations.setupMemberAudioStatus(false, other),
    ),
  },
  endCamera: {
    weight: 3,
    by: 'isLeading',
    do: withSomebody('ends the camera of', ({ operations }, other) =>
      operations.setupMemberVideoStatus(true, other),
    ),
  },
  endShare: {
    weight: 2,
    by: 'isLeading',
    do: withSomebody('ends the share of', ({ operations }, other) => operations.closeMemberShare(other)),
  },
  spotlight: {
    weight: 2,
    by: 'isLeading',
    do: withSomebody('spotlights, or no more,', ({ operations }, other) =>
      operations.setupSpotlightedVideo(other.is_spotlight !== 1, other),
    ),
  },
  muteAll: {
    weight: 3,
    by: 'isHost',
    do({ operations, settings }) {
      const isMuted = settings.peek().is_mute_all === 1;
      void operations.setupAllMute(!isMuted);
      return isMuted ? 'mutes all no more' : 'mutes all';
    },
  },
  makeHost: {
    weight: 4,
    by: 'isHost',
    do: withSomebody('makes host', ({ operations }, other) => operations.makeHost(other)),
  },
  handOver: {
    weight: 2,
    by: 'isHost',
    do: (meeting, user, random) =>
      withSomebody('leaves the meeting to', async ({ operations }, other) => {
        await operations.makeHost(other);
        user.leave();
      })(meeting, user, random),
  },
  coHost: {
    weight: 4,
    by: 'isHost',
    do: withSomebody('makes co-host, or no more,', ({ operations }, other) =>
      other.isCoHost ? operations.revokeCoHost(other) : operations.makeCoHost(other),
    ),
  },
  remove: {
    weight: 3,
    by: 'isLeading',
    do: withSomebody('removes', ({ operations }, other) => operations.removeMember(other, true)),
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
const rarerTable = new WeightedTable<Action>('rarer action', rarerActions);
/** How many actions to draw until one is possible. */
const MAX_DRAWS = 3;

/** What somebody does next, and answers what that was. Whoever is outside comes in. */
export function runAction(user: SimulatedUser, password: string, random: SeededRandom): string | undefined {
  const { meeting } = user;
  if (user.device.time.isAsleep) return undefined;
  if (!meeting || meeting.stage.peek().name === 'over') {
    if (user.isJoining) return undefined;
    const wishes: Media[] = media.filter((what) => what !== 'screen' && random.below(2));
    user.join(password, wishes);
    return `joins with ${wishes.join(' and ') || 'nothing'} on`;
  }
  if (meeting.stage.peek().name === 'connecting') {
    if (random.below(3)) return undefined;
    meeting.cancelConnecting();
    return 'turns back';
  }
  if (meeting.stage.peek().name === 'waitingRoom') {
    if (random.below(4)) return undefined;
    void meeting.chat.waitRoomToHostSendChatMessage(`may I come in? ${random.below(1_000_000)}`);
    return 'writes to the host';
  }
  const isNeeded = meeting.selfMember.isLeading && meeting.waitingRoom.waitingMembers.peek().length > 0;
  const table = isNeeded && random.below(2) ? waitingRoomTable : random.below(3) ? actions : rarerTable;
  let done: string | undefined;
  for (let tries = 0; tries < MAX_DRAWS && !done; tries++)
    done = table.run(random, ({ by, do: act }) =>
      by && !meeting.selfMember[by] ? undefined : act(meeting, user, random),
    );
  return done;
}
