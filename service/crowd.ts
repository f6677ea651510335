import { DeviceStatus, DeviceType, MemType } from '../src/api/records/member';
import { change, laterIn, putInto, remove } from './attendance';
import { invented } from './contacts';
import { guestPresence, pick, send, speak } from './guests';
import { everybodyIn, isGuest, newMember, type Place, whereIs } from './rooms';
import type { Site } from './Site';
import type { Meeting, Member } from './World';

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

function come(site: Site, room: Meeting, people: Member[]) {
  for (const { memid } of people) {
    site.world.presence.set(memid, guestPresence());
  }
  for (let first = 0; first < people.length; first += 50) {
    putInto(site, room, people.slice(first, first + 50));
  }
  for (const member of people) send(site, { room, member });
}

function toggleMicrophone(site: Site, place: Place) {
  const mayOpen = place.room.settings.is_allow_unmute_self;
  speak(site, [place], place.member.audio_status === on || !mayOpen ? off : on);
}

function toggleHand(site: Site, place: Place) {
  const is_handsup = 1 - place.member.is_handsup;
  const handsup_reason = is_handsup ? pick(reasons) : '';
  change(site, is_handsup ? 'user.handsup' : 'user.handsdown', [place], { is_handsup, handsup_reason });
}

function giveWay(site: Site, { room, member }: Place) {
  const { video_status, mem_device_type, group_uuid, is_group } = member;
  come(site, room, [stranger({ video_status, mem_device_type, group_uuid, is_group })]);
  remove(site, member.memid);
}

/** They open and close their microphones, raise hands, and go while others come. */
function live(site: Site, main: Meeting) {
  const guests = everybodyIn(site.world, main).filter(
    (member) => member.mem_type === MemType.meeting && isGuest(member),
  );
  const place = guests.length ? whereIs(site.world, pick(guests).memid) : undefined;
  if (!place) return;
  pick([toggleMicrophone, toggleMicrophone, toggleHand, giveWay])(site, place);
  laterIn(site, main, pace, () => live(site, main));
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

export function addCrowd(site: Site, meeting: Meeting, { people, cameras, waiting, still }: Crowd) {
  const inside = Array.from({ length: people }, (_, index) => {
    if (index < cameras) return stranger({ video_status: on });
    return stranger({ mem_device_type: devices[(index % 10) - 6] ?? DeviceType.application });
  });
  const atTheDoor = Array.from({ length: waiting }, () =>
    stranger({ mem_type: MemType.waiting, audio_status: 0, video_status: 0 }),
  );
  come(site, meeting, inside);
  come(site, meeting, atTheDoor);
  if (!still) laterIn(site, meeting, pace, () => live(site, meeting));
}
