import { broadcastMeetingEvent } from '../../service/announce';
import { endMeeting } from '../../service/attendance';
import { mainMeetingOf } from '../../service/rooms';
import { GroupState } from '../../src/api/records/meeting';
import { ShareType } from '../../src/media/protocol';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Member } from '../../src/meeting/Member';
import type { Action } from './actions';
import type { SeededRandom } from './SeededRandom';

/** Another sample meeting. */
const OTHER_MEETING = { confid: '10000002', password: '123456' };

const pickOther = ({ members }: Meeting, random: SeededRandom): Member | undefined => {
  const others = members.memberList.peek().filter(({ isSelf }) => !isSelf);
  return others.length ? random.pick(others) : undefined;
};

const pickGroup = ({ groups }: Meeting, random: SeededRandom) => {
  const { group_list_info } = groups.group.peek();
  return group_list_info.length ? random.pick(group_list_info) : undefined;
};

/** Less frequent actions of users, and events that need no fault, such as a phone call. */
export const rareActions: Record<string, Action> = {
  renameOther: {
    weight: 4,
    by: 'isLeading',
    do(meeting, _, random) {
      const one = pickOther(meeting, random);
      if (!one) return undefined;
      void meeting.operations.changeMemberName(
        `${one.username.replace(/\d+$/, '')}${random.below(1000)}`,
        one,
      );
      return `renames ${one.username}`;
    },
  },
  lowerHands: {
    weight: 12,
    by: 'isLeading',
    do({ operations, members }, _, random) {
      const [first, second] = members.handsUpMembers.peek();
      if (!first) return undefined;
      void (second || random.below(2)
        ? operations.allMemberHandleDown()
        : operations.memberHandleDown(first));
      return 'lowers hands';
    },
  },
  addGroup: {
    weight: 4,
    by: 'isHost',
    do({ groups }, _, random) {
      if (!groups.group.peek().group_list_info.length) return undefined;
      void groups.addMeetingGroup(`组${random.below(1000)}`);
      return 'adds a group';
    },
  },
  renameGroup: {
    weight: 4,
    by: 'isHost',
    do(meeting, _, random) {
      const group = pickGroup(meeting, random);
      if (!group) return undefined;
      void meeting.groups.changeMeetingGroupName(`新${random.below(1000)}`, group.uuid!);
      return `renames ${group.name}`;
    },
  },
  deleteGroup: {
    weight: 4,
    by: 'isHost',
    do(meeting, _, random) {
      const group = pickGroup(meeting, random);
      if (!group) return undefined;
      void meeting.groups.deleteMeetingGroup(group.uuid!);
      return `deletes ${group.name}`;
    },
  },
  broadcast: {
    weight: 6,
    by: 'isHost',
    do({ groups }, _, random) {
      if (groups.group.peek().state !== GroupState.running) return undefined;
      const text = `to all ${random.below(1_000_000)}`;
      void groups.meetingGroupSendBroadcast(text);
      return `broadcasts ${text}`;
    },
  },
  inviteHost: {
    weight: 20,
    do({ groups, selfMember }) {
      if (groups.isMainMeeting.peek() || selfMember.isHost) return undefined;
      void groups.meetingGroupSend();
      return 'invites the host to the group';
    },
  },
  shareWhiteboard: {
    weight: 10,
    do({ share, signal }, { device: { browser, time } }) {
      if (share.isWanted.peek()) return undefined;
      void share
        .startImageSharing(
          async () => true,
          () => browser.captureScreen() as unknown as Promise<MediaStreamTrack>,
        )
        .then(async (isOn) => {
          await time.sleep(1000);
          if (isOn && !signal.aborted) void share.viewersEditAnnotation(true);
        });
      return 'shares a whiteboard';
    },
  },
  drawOnShare: {
    weight: 40,
    do({ share, selfMember }, { name }, random) {
      const peer = share.sharePeer.peek();
      if (!peer || peer.share_type !== ShareType.images || !peer.is_allow_whiteboard_change) return undefined;
      for (let count = 1 + random.below(4); count; count--) {
        const id = `${name} ${random.below(1_000_000)}`;
        const line = { operation: 'added', memid: selfMember.memid, object: [{ points: [], id }] };
        void share.spectatorEditorAnnotation(JSON.stringify(line), peer.memid);
      }
      return `draws for ${peer.username}`;
    },
  },
  callPhone: {
    weight: 4,
    do({ invitations }, _, random) {
      const number = 7 + random.below(6);
      const usertel = String(13_800_000_000 + number);
      void invitations.invite5GVolte([{ username: usertel, usertel }]);
      return `calls ${usertel}`;
    },
  },
  callRoomSystem: {
    weight: 3,
    do({ invitations }, _, random) {
      if (invitations.roomCall.peek()) return undefined;
      void invitations.inviteOutGoing(4, `10.0.0.${random.below(9)}${random.below(3) ? '' : '.invalid'}`);
      return 'calls a room system';
    },
  },
  switchCamera: {
    weight: 8,
    do({ own }) {
      if (!own.isOpenCamera.peek()) return undefined;
      void own.switchMyCamera();
      return 'switches to the other camera';
    },
  },
  unplug: {
    weight: 8,
    do(_, user, random) {
      const what = random.pick(['mic', 'camera'] as const);
      if (!user.device.browser.unplug(what)) return undefined;
      user.unpluggedAt = user.simulation.time.elapsed();
      return `unplugs the ${what}`;
    },
  },
  takePhoneCall: {
    weight: 8,
    do(_, user, random) {
      const { browser, time } = user.device;
      if (user.isOnThePhone || !browser.setMutedBySystem(true)) return undefined;
      const seconds = 2 + random.below(30);
      user.isOnThePhone = true;
      void time.sleep(seconds * 1000).then(() => {
        browser.setMutedBySystem(false);
        user.isOnThePhone = false;
      });
      return `is on the phone for ${seconds} s`;
    },
  },
  reload: {
    weight: 8,
    do(_, user, random) {
      const isKilled = random.below(2) === 0;
      user.reload(isKilled);
      return isKilled ? 'restarts after the application was killed' : 'reloads the page';
    },
  },
  joinOtherMeeting: {
    weight: 8,
    do({ meetingInfo }, user) {
      const isInOtherMeeting = meetingInfo.peek().confid === OTHER_MEETING.confid;
      if (isInOtherMeeting) user.join('2468', ['mic']);
      else user.join(OTHER_MEETING.password, ['mic'], OTHER_MEETING.confid);
      return isInOtherMeeting ? 'returns from the other meeting' : 'joins another meeting';
    },
  },
  recordOnDevice: {
    weight: 6,
    do(_, { place, simulation: { service } }) {
      const room = place?.room;
      if (!room) return undefined;
      const isOn = !!room.local_recording_num;
      room.local_recording_num = isOn ? 0 : 1;
      broadcastMeetingEvent(service.server, room, `conf.local_recording_${isOn ? 'stoped' : 'started'}`);
      return `a member ${isOn ? 'stops' : 'starts'} recording on their device`;
    },
  },
  reachTimeLimit: {
    weight: 1,
    do(_, { place, simulation: { service, time } }) {
      if (!place) return undefined;
      const main = mainMeetingOf(service.server.store, place.room);
      broadcastMeetingEvent(service.server, main, 'conf.soon_end');
      void time.sleep(10_000).then(() => {
        if (service.server.store.meetings.get(main.uuid) === main) endMeeting(service.server, main);
      });
      return 'the time is nearly up';
    },
  },
};
