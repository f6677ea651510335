import { tellMeeting } from '../../service/announce';
import { end } from '../../service/attendance';
import { mainOf } from '../../service/rooms';
import { GroupState } from '../../src/api/records/meeting';
import { MemType } from '../../src/api/records/member';
import { ShareType } from '../../src/media/protocol';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Member } from '../../src/meeting/Member';
import type { Dice } from './Dice';
import type { Deed } from './deeds';

/** Another meeting of the sample data. */
const OTHER = { confid: '10000002', password: '123456' };

const other = ({ members }: Meeting, dice: Dice): Member | undefined => {
  const others = members.memberList.peek().filter(({ isSelf }) => !isSelf);
  return others.length ? dice.pick(others) : undefined;
};

const groupOf = ({ groups }: Meeting, dice: Dice) => {
  const { group_list_info } = groups.group.peek();
  return group_list_info.length ? dice.pick(group_list_info) : undefined;
};

/** Less frequent actions of users, and events that need no fault, such as a phone call. */
export const rarerDeeds: Record<string, Deed> = {
  renameOther: {
    weight: 4,
    by: 'isLeading',
    do(meeting, _, dice) {
      const one = other(meeting, dice);
      if (!one) return undefined;
      void meeting.operations.changeMemberName(`${one.username.replace(/\d+$/, '')}${dice.below(1000)}`, one);
      return `gives ${one.username} another name`;
    },
  },
  lowerHands: {
    weight: 5,
    by: 'isLeading',
    do({ operations, members }, _, dice) {
      const [first, second] = members.handsUpMembers.peek();
      if (!first) return undefined;
      void (second || dice.below(2) ? operations.allMemberHandleDown() : operations.memberHandleDown(first));
      return 'lowers hands';
    },
  },
  letInOne: {
    weight: 6,
    by: 'isLeading',
    do({ operations, waitingRoom }, _, dice) {
      const waiting = waitingRoom.waitingMembers.peek();
      if (!waiting.length) return undefined;
      const one = dice.pick(waiting);
      if (dice.below(4)) void operations.agreeWaitingRoom(one);
      else void operations.removeMember({ memid: one.memid, mem_type: MemType.waiting }, true);
      return `admits or removes ${one.username}`;
    },
  },
  writeToTheDoor: {
    weight: 6,
    by: 'isHost',
    do({ chat, waitingRoom }, { name }, dice) {
      const waiting = waitingRoom.waitingMembers.peek();
      if (!waiting.length) return undefined;
      const one = dice.below(2) ? { ...dice.pick(waiting), mem_type: MemType.waiting } : undefined;
      void chat.sendChatMessage(`${name} to the waiting room ${dice.below(1_000_000)}`, MemType.waiting, one);
      return `writes to ${one?.username ?? 'all'} in the waiting room`;
    },
  },
  addGroup: {
    weight: 4,
    by: 'isHost',
    do({ groups }, _, dice) {
      if (!groups.group.peek().group_list_info.length) return undefined;
      void groups.addMeetingGroup(`组${dice.below(1000)}`);
      return 'adds a group';
    },
  },
  renameGroup: {
    weight: 4,
    by: 'isHost',
    do(meeting, _, dice) {
      const group = groupOf(meeting, dice);
      if (!group) return undefined;
      void meeting.groups.changeMeetingGroupName(`新${dice.below(1000)}`, group.uuid!);
      return `renames ${group.name}`;
    },
  },
  deleteGroup: {
    weight: 4,
    by: 'isHost',
    do(meeting, _, dice) {
      const group = groupOf(meeting, dice);
      if (!group) return undefined;
      void meeting.groups.deleteMeetingGroup(group.uuid!);
      return `deletes ${group.name}`;
    },
  },
  broadcast: {
    weight: 6,
    by: 'isHost',
    do({ groups }, _, dice) {
      if (groups.group.peek().state !== GroupState.running) return undefined;
      const text = `to all ${dice.below(1_000_000)}`;
      void groups.meetingGroupSendBroadcast(text);
      return `broadcasts ${text}`;
    },
  },
  callHost: {
    weight: 20,
    do({ groups, selfMember }) {
      if (groups.isMainMeeting.peek() || selfMember.isHost) return undefined;
      void groups.meetingGroupSend();
      return 'invites the host to the group';
    },
  },
  board: {
    weight: 10,
    do({ share, signal }, { browser, time }) {
      if (share.isWanted.peek()) return undefined;
      void share
        .startImageSharing(
          async () => true,
          () => browser.film() as unknown as Promise<MediaStreamTrack>,
        )
        .then(async (isOn) => {
          await time.sleep(1000);
          if (isOn && !signal.aborted) void share.viewersEditAnnotation(true);
        });
      return 'shares a whiteboard';
    },
  },
  draw: {
    weight: 40,
    do({ share, selfMember }, { name }, dice) {
      const peer = share.sharePeer.peek();
      if (!peer || peer.share_type !== ShareType.pictures || !peer.is_allow_whiteboard_change)
        return undefined;
      for (let count = 1 + dice.below(4); count; count--) {
        const id = `${name} ${dice.below(1_000_000)}`;
        const line = { operation: 'added', memid: selfMember.memid, object: [{ points: [], id }] };
        void share.spectatorEditorAnnotation(JSON.stringify(line), peer.memid);
      }
      return `draws for ${peer.username}`;
    },
  },
  phone: {
    weight: 4,
    do({ invitations }, _, dice) {
      const number = 7 + dice.below(6);
      const usertel = String(13_800_000_000 + number);
      void invitations.invite5GVolte([{ username: usertel, usertel }]);
      return `calls ${usertel}`;
    },
  },
  room: {
    weight: 3,
    do({ invitations }, _, dice) {
      if (invitations.roomCall.peek()) return undefined;
      void invitations.inviteOutGoing(4, `10.0.0.${dice.below(9)}${dice.below(3) ? '' : '.invalid'}`);
      return 'calls a room system';
    },
  },
  flip: {
    weight: 8,
    do({ own }) {
      if (!own.isOpenCamera.peek()) return undefined;
      void own.switchMyCamera();
      return 'switches to the other camera';
    },
  },
  unplug: {
    weight: 8,
    do(_, person, dice) {
      const what = dice.pick(['mic', 'camera'] as const);
      if (!person.browser.unplug(what)) return undefined;
      person.unpluggedAt = person.world.time.elapsed();
      return `unplugs the ${what}`;
    },
  },
  call: {
    weight: 8,
    do(_, person, dice) {
      const { browser, time } = person;
      if (person.isOnThePhone || !browser.takeMicrophone(true)) return undefined;
      const seconds = 2 + dice.below(30);
      person.isOnThePhone = true;
      void time.sleep(seconds * 1000).then(() => {
        browser.takeMicrophone(false);
        person.isOnThePhone = false;
      });
      return `is on the phone for ${seconds} s`;
    },
  },
  reopen: {
    weight: 8,
    do(_, person, dice) {
      const isKilled = dice.below(2) === 0;
      person.reopen(isKilled);
      return isKilled ? 'restarts after the application was killed' : 'reloads the page';
    },
  },
  elsewhere: {
    weight: 8,
    do({ meetingInfo }, person) {
      const isAway = meetingInfo.peek().confid === OTHER.confid;
      if (isAway) person.join('2468', ['mic']);
      else person.join(OTHER.password, ['mic'], OTHER.confid);
      return isAway ? 'returns from the other meeting' : 'joins another meeting';
    },
  },
  recordOnDevice: {
    weight: 6,
    do(_, { place, world: { service } }) {
      const room = place?.room;
      if (!room) return undefined;
      const isOn = !!room.local_recording_num;
      room.local_recording_num = isOn ? 0 : 1;
      tellMeeting(service.site, room, `conf.local_recording_${isOn ? 'stoped' : 'started'}`);
      return `a member ${isOn ? 'stops' : 'starts'} recording on their device`;
    },
  },
  timeUp: {
    weight: 1,
    do(_, { place, world: { service, time } }) {
      if (!place) return undefined;
      const main = mainOf(service.site.world, place.room);
      tellMeeting(service.site, main, 'conf.soon_end');
      void time.sleep(10_000).then(() => {
        if (service.site.world.meetings.get(main.uuid) === main) end(service.site, main);
      });
      return 'the time is nearly up';
    },
  },
};
