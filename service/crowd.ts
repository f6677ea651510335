import { change, putInto, takeFrom } from './attendance';
import { newMember, type Place } from './rooms';
import type { Site } from './Site';
import type { Meeting } from './World';

const surnames = '王李张刘陈杨赵黄周吴徐孙胡朱高林何郭马罗';
const givenNames = '伟 芳 娜 秀英 敏 静 丽 强 磊 军 洋 勇 艳 杰 娟 涛 明 超 嘉怡 子轩'.split(' ');
/** Something happens that often. */
const pace = 1500;

const pick = <T>(list: ArrayLike<T>): T => list[Math.floor(Math.random() * list.length)]!;

const stranger = () =>
  newMember({ id: 0, utel: '' }, pick(surnames) + pick(givenNames), {
    userid: '',
    audio_type: 1,
    audio_status: pick([1, 2, 2]),
  });

function toggleMicrophone(site: Site, place: Place) {
  const audio_status = place.member.audio_status === 1 ? 2 : 1;
  change(site, 'user.audio_changed', [place], { audio_status, audio_type: 1 });
}

function toggleHand(site: Site, place: Place) {
  const is_handsup = 1 - place.member.is_handsup;
  change(site, is_handsup ? 'user.handsup' : 'user.handsdown', [place], { is_handsup, handsup_reason: '' });
}

function giveWay(site: Site, { room, member }: Place) {
  takeFrom(site, room, member);
  putInto(site, room, stranger());
}

/** Adds people without devices: they come, open and close their microphones, raise hands and go. */
export function addCrowd(site: Site, room: Meeting, count: number) {
  for (let left = count; left > 0; left -= 50) {
    putInto(site, room, stranger(), ...Array.from({ length: Math.min(left, 50) - 1 }, stranger));
  }
  const live = () => {
    const crowd = [...room.members.values()].filter(({ userid }) => !userid);
    if (!crowd.length || !site.world.meetings.has(room.uuid)) return;
    pick([toggleMicrophone, toggleMicrophone, toggleHand, giveWay])(site, { room, member: pick(crowd) });
    site.later(pace, live);
  };
  site.later(pace, live);
}
