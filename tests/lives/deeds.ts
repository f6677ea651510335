import { GroupMode, GroupState } from '../../src/api/records/meeting';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Member } from '../../src/meeting/Member';
import type { Dice } from './Dice';
import { type Media, media, type Person } from './Person';

interface Deed {
  /** How often of all deeds, out of a hundred. */
  weight: number;
  /** Only the host can. */
  ofHost?: boolean;
  /** Answers what was done, and nothing where it makes no sense. */
  do(meeting: Meeting, person: Person, dice: Dice): string | undefined;
}

/** Turns something on or off, and takes note of what the person knows then. */
function turn(what: 'mic' | 'camera', { own }: Meeting, person: Person) {
  const isOn = (what === 'mic' ? own.isMicWanted : own.isCameraWanted).peek();
  const { wishes } = person;
  if (isOn) wishes.delete(what);
  else wishes.add(what);
  if (what === 'mic' && !isOn) person.spokeAt = person.time.elapsed();
  const turned = what === 'mic' ? own.controlMyMic(!isOn) : own.controlMyVideo(!isOn);
  // whoever reads that it failed knows that it is off
  void turned.then(({ ok }) => ok || wishes.delete(what));
  return `${what} ${isOn ? 'off' : 'on'}`;
}

const withSomebody =
  (what: string, deed: (meeting: Meeting, other: Member) => unknown): Deed['do'] =>
  (meeting, _, dice) => {
    const others = meeting.members.memberList.peek().filter(({ isSelf }) => !isSelf);
    if (!others.length) return undefined;
    const other = dice.pick(others);
    void deed(meeting, other);
    return `${what} ${other.username}`;
  };

const deeds: Record<string, Deed> = {
  speak: { weight: 14, do: (meeting, person) => turn('mic', meeting, person) },
  film: { weight: 9, do: (meeting, person) => turn('camera', meeting, person) },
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
    do({ chat }, { name }, dice) {
      const word = `${name} ${dice.below(1_000_000)}`;
      void chat.sendChatMessage(word, 1);
      return `writes ${word}`;
    },
  },
  hand: {
    weight: 4,
    do({ operations, selfMember }) {
      void operations.memberHandleUp(!selfMember.isHandUp, '');
      return 'hand up or down';
    },
  },
  rename: {
    weight: 3,
    do({ operations }, { name }, dice) {
      void operations.changeMyName(`${name}${dice.below(1000)}`);
      return 'renames';
    },
  },
  leave: {
    weight: 3,
    do(_, person) {
      person.leave();
      return 'leaves';
    },
  },
  visit: {
    weight: 14,
    do({ groups }, _, dice) {
      const { state, group_list_info } = groups.group.peek();
      if (!groups.isMainMeeting.peek()) {
        void groups.leaveGroup();
        return 'leaves the group';
      }
      if (state !== GroupState.running || !group_list_info.length) return undefined;
      const group = groups.getSelfGroupInfo.peek() ?? dice.pick(group_list_info);
      void groups.joinGroup(group);
      return `joins ${group.name}`;
    },
  },
  move: {
    weight: 8,
    ofHost: true,
    do(meeting, person, dice) {
      const { groups } = meeting;
      const { state, group_list_info } = groups.group.peek();
      if (state !== GroupState.running || !group_list_info.length) return undefined;
      const { uuid: to, name } = dice.pick(group_list_info);
      const move = withSomebody(`moves to ${name}`, (_, { memid, group_uuid }) =>
        groups.moveMeetingGroupMembers([memid], { from: group_uuid || undefined, to }),
      );
      return move(meeting, person, dice);
    },
  },
  takeBack: {
    weight: 2,
    do({ operations, selfMember, meetingInfo }) {
      if (selfMember.isHost || meetingInfo.peek().creator !== selfMember.userid) return undefined;
      void operations.takeBackHost();
      return 'takes the host back';
    },
  },
  discuss: {
    weight: 11,
    ofHost: true,
    do({ groups }, _, dice) {
      const { state } = groups.group.peek();
      if (state === GroupState.running) {
        void groups.endMeetingGroup();
        return 'ends the groups';
      }
      if (state === GroupState.created) {
        void groups.startMeetingGroup();
        return 'starts the groups';
      }
      void groups.createMeetingGroup(2, GroupMode.automatic, dice.below(2) === 0);
      return 'creates groups';
    },
  },
  door: {
    weight: 10,
    ofHost: true,
    do(meeting, person, dice) {
      const { operations, waitingRoom } = meeting;
      const waiting = waitingRoom.waitingMembers.peek();
      if (!waiting.length)
        return withSomebody('sends to the door', (_, other) => operations.moveToWaitingRoom(other))(
          meeting,
          person,
          dice,
        );
      void operations.agreeAllWaitingRoom();
      return `lets in ${waiting.length}`;
    },
  },
  mute: {
    weight: 5,
    ofHost: true,
    do: withSomebody('mutes', ({ operations }, other) => operations.setupMemberAudioStatus(true, other)),
  },
  muteAll: {
    weight: 3,
    ofHost: true,
    do({ operations, settings }) {
      const isMuted = settings.peek().is_mute_all === 1;
      void operations.setupAllMute(!isMuted);
      return isMuted ? 'mutes all no more' : 'mutes all';
    },
  },
  makeHost: {
    weight: 3,
    ofHost: true,
    do: withSomebody('makes host', ({ operations }, other) => operations.makeHost(other)),
  },
  coHost: {
    weight: 2,
    ofHost: true,
    do: withSomebody('makes co-host, or no more,', ({ operations }, other) =>
      other.isCoHost ? operations.revokeCoHost(other) : operations.makeCoHost(other),
    ),
  },
  remove: {
    weight: 2,
    ofHost: true,
    do: withSomebody('removes', ({ operations }, other) => operations.removeMember(other, false)),
  },
  end: {
    weight: 1,
    ofHost: true,
    do(meeting) {
      void meeting.endMeeting();
      return 'ends the meeting';
    },
  },
};

const weights = Object.fromEntries(Object.entries(deeds).map(([name, { weight }]) => [name, weight]));

/** What somebody does next, and answers what that was. Whoever is outside comes in. */
export function act(person: Person, password: string, dice: Dice): string | undefined {
  const { meeting } = person;
  if (!meeting || meeting.stage.peek().name === 'over') {
    if (person.isJoining) return undefined;
    const wishes: Media[] = media.filter((what) => what !== 'screen' && dice.below(2));
    person.join(password, wishes);
    return `joins with ${wishes.join(' and ') || 'nothing'} on`;
  }
  if (meeting.stage.peek().name === 'connecting') {
    if (dice.below(3)) return undefined;
    meeting.turnBack();
    return 'turns back';
  }
  const deed = deeds[dice.among(weights) ?? ''];
  if (!person.isInside || !deed || (deed.ofHost && !meeting.selfMember.isHost)) return undefined;
  return deed.do(meeting, person, dice);
}
