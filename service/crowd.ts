import { DeviceStatus, DeviceType, MemType } from '../src/api/records/member';
import { addToRoom, laterIn, remove, updateMembers } from './attendance';
import { invented } from './contacts';
import { guestPresence, pick, send, speak } from './guests';
import type { MeetingServer } from './MeetingServer';
import { everybodyIn, findPlace, isGuest, newMember, type Place } from './rooms';
import type { Meeting, Member } from './Store';

const strangers = Array.from({ length: 500 }, (_, index) => invented(index));
const reasons = ['', '', '我有问题', '想补充一点', '申请发言'];
/** Something happens that often. */
const pace = 1500;
const { on, off } = DeviceStatus;

/** Of ten people without a camera, the last four come with these. */
const devices = [DeviceType.phone, DeviceType.phoneWithVideo, DeviceType.sip, DeviceType.h323];

function stranger(given: Partial<Member>) {
  const isRoom = (given.mem_device_type ?? 0) >= DeviceType.sip;
  const name = isRoom ? `${100 + Math.floor(Math.random() * 900)}会议室` : pick(strangers).name;
  return newMember({ id: 0, utel: '' }, name, {
    userid: '',
    audio_type: 1,
    audio_status: pick([on, off, off]),
    video_type: 1,
    video_status: off,
    ...given,
  });
}

function come(server: MeetingServer, room: Meeting, people: Member[]) {
  for (const { memid } of people) {
    server.store.presence.set(memid, guestPresence());
  }
  for (let first = 0; first < people.length; first += 50) {
    addToRoom(server, room, people.slice(first, first + 50));
  }
  for (const member of people) send(server, { room, member });
}

function toggleMicrophone(server: MeetingServer, place: Place) {
  const mayOpen = place.room.settings.is_allow_unmute_self;
  speak(server, [place], place.member.audio_status === on || !mayOpen ? off : on);
}

function toggleHand(server: MeetingServer, place: Place) {
  const is_handsup = 1 - place.member.is_handsup;
  const handsup_reason = is_handsup ? pick(reasons) : '';
  updateMembers(server, is_handsup ? 'user.handsup' : 'user.handsdown', [place], {
    is_handsup,
    handsup_reason,
  });
}

function giveWay(server: MeetingServer, { room, member }: Place) {
  const { video_status, mem_device_type, group_uuid, is_group } = member;
  come(server, room, [stranger({ video_status, mem_device_type, group_uuid, is_group })]);
  remove(server, member.memid);
}

/** They open and close their microphones, raise hands, and go while others come. */
function live(server: MeetingServer, main: Meeting) {
  const guests = everybodyIn(server.store, main).filter(
    (member) => member.mem_type === MemType.meeting && isGuest(member),
  );
  const place = guests.length ? findPlace(server.store, pick(guests).memid) : undefined;
  if (!place) return;
  pick([toggleMicrophone, toggleMicrophone, toggleHand, giveWay])(server, place);
  laterIn(server, main, pace, () => live(server, main));
}

export interface Crowd {
  people: number;
  /** How many of them are seen and heard. */
  cameras: number;
  /** These come too, and wait to be admitted. */
  waiting: number;
  /** They do only what the host asks. */
  still: boolean;
}

export function addCrowd(
  server: MeetingServer,
  meeting: Meeting,
  { people, cameras, waiting, still }: Crowd,
) {
  const inside = Array.from({ length: people }, (_, index) => {
    if (index < cameras) return stranger({ video_status: on });
    return stranger({ mem_device_type: devices[(index % 10) - 6] ?? DeviceType.application });
  });
  const atTheDoor = Array.from({ length: waiting }, () =>
    stranger({ mem_type: MemType.waiting, audio_status: 0, video_status: 0 }),
  );
  come(server, meeting, inside);
  come(server, meeting, atTheDoor);
  if (!still) laterIn(server, meeting, pace, () => live(server, meeting));
}
