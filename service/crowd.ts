import { DeviceStatus, DeviceType, MemType } from '../src/api/records/member';
import { addToRoom, removeMember, scheduleInMeeting, updateMembers } from './attendance';
import { botPresence, pickRandom, sendMedia, setMicrophones } from './bots';
import { sampleContact } from './contacts';
import type { MeetingServer } from './MeetingServer';
import { allMembers, findPlace, isBot, newMember, type Place } from './rooms';
import type { Meeting, Member } from './Store';

const sampleContacts = Array.from({ length: 500 }, (_, index) => sampleContact(index));
const handsUpReasons = ['', '', '我有问题', '想补充一点', '申请发言'];
/** How often a member of the crowd does something. */
const ACTION_INTERVAL_MS = 1500;
const { on, off } = DeviceStatus;

/** Of every ten members without a camera, the last four have one of these devices each. */
const OTHER_DEVICES = [DeviceType.phone, DeviceType.phoneWithVideo, DeviceType.sip, DeviceType.h323];

function newBot(given: Partial<Member>) {
  const isRoom = (given.mem_device_type ?? 0) >= DeviceType.sip;
  const name = isRoom ? `${100 + Math.floor(Math.random() * 900)}会议室` : pickRandom(sampleContacts).name;
  return newMember({ id: 0, utel: '' }, name, {
    userid: '',
    audio_type: 1,
    audio_status: pickRandom([on, off, off]),
    video_type: 1,
    video_status: off,
    ...given,
  });
}

function join(server: MeetingServer, room: Meeting, people: Member[]) {
  for (const { memid } of people) {
    server.store.presence.set(memid, botPresence());
  }
  for (let first = 0; first < people.length; first += 50) {
    addToRoom(server, room, people.slice(first, first + 50));
  }
  for (const member of people) sendMedia(server, { room, member });
}

function toggleMicrophone(server: MeetingServer, place: Place) {
  const mayOpen = place.room.settings.is_allow_unmute_self;
  setMicrophones(server, [place], place.member.audio_status === on || !mayOpen ? off : on);
}

function toggleHand(server: MeetingServer, place: Place) {
  const is_handsup = 1 - place.member.is_handsup;
  const handsup_reason = is_handsup ? pickRandom(handsUpReasons) : '';
  updateMembers(server, is_handsup ? 'user.handsup' : 'user.handsdown', [place], {
    is_handsup,
    handsup_reason,
  });
}

function replaceMember(server: MeetingServer, { room, member }: Place) {
  const { video_status, mem_device_type, group_uuid, is_group } = member;
  join(server, room, [newBot({ video_status, mem_device_type, group_uuid, is_group })]);
  removeMember(server, member.memid);
}

/** Keeps choosing a random member of the crowd, who then mutes, unmutes, raises a hand or leaves. */
function keepActing(server: MeetingServer, main: Meeting) {
  const bots = allMembers(server.store, main).filter(
    (member) => member.mem_type === MemType.meeting && isBot(member),
  );
  const place = bots.length ? findPlace(server.store, pickRandom(bots).memid) : undefined;
  if (!place) return;
  pickRandom([toggleMicrophone, toggleMicrophone, toggleHand, replaceMember])(server, place);
  scheduleInMeeting(server, main, ACTION_INTERVAL_MS, () => keepActing(server, main));
}

export interface Crowd {
  people: number;
  /** How many of them have their camera on. */
  cameras: number;
  /** How many more members there are in the waiting room. */
  waiting: number;
  /** The members do only what the host asks. */
  still: boolean;
}

export function addCrowd(
  server: MeetingServer,
  meeting: Meeting,
  { people, cameras, waiting, still }: Crowd,
) {
  const inside = Array.from({ length: people }, (_, index) => {
    if (index < cameras) return newBot({ video_status: on });
    return newBot({ mem_device_type: OTHER_DEVICES[(index % 10) - 6] ?? DeviceType.application });
  });
  const inWaitingRoom = Array.from({ length: waiting }, () =>
    newBot({ mem_type: MemType.waiting, audio_status: 0, video_status: 0 }),
  );
  join(server, meeting, inside);
  join(server, meeting, inWaitingRoom);
  if (!still) scheduleInMeeting(server, meeting, ACTION_INTERVAL_MS, () => keepActing(server, meeting));
}
