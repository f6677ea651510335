import { change, laterIn, putInto, takeFrom } from './attendance';
import { newMember, type Place } from './rooms';
import type { Site } from './Site';
import type { Meeting, Member } from './World';

const surnames = '王李张刘陈杨赵黄周吴徐孙胡朱高林何郭马罗';
const givenNames = '伟 芳 娜 秀英 敏 静 丽 强 磊 军 洋 勇 艳 杰 娟 涛 明 超 嘉怡 子轩'.split(' ');
/** Something happens that often. */
const pace = 1500;

const pick = <T>(list: ArrayLike<T>): T => list[Math.floor(Math.random() * list.length)]!;

const stranger = (camera: boolean) =>
  newMember({ id: 0, utel: '' }, pick(surnames) + pick(givenNames), {
    userid: '',
    audio_type: 1,
    audio_status: pick([1, 2, 2]),
    video_type: 1,
    video_status: camera ? 1 : 2,
  });

/** Those with a camera are really seen and heard. */
function showAndSpeak(site: Site, { room, member }: Place) {
  if (member.video_status !== 1) return;
  const { memid, username: displayName, audio_status } = member;
  site.sfu.addSource(room.uuid, memid, { displayName, camera: true, microphone: audio_status === 1 });
}

function come(site: Site, room: Meeting, people: Member[]) {
  const [first, ...more] = people;
  if (first) putInto(site, room, first, ...more);
  for (const member of people) showAndSpeak(site, { room, member });
}

function toggleMicrophone(site: Site, place: Place) {
  const audio_status = place.member.audio_status === 1 ? 2 : 1;
  change(site, 'user.audio_changed', [place], { audio_status, audio_type: 1 });
  showAndSpeak(site, place);
}

function toggleHand(site: Site, place: Place) {
  const is_handsup = 1 - place.member.is_handsup;
  change(site, is_handsup ? 'user.handsup' : 'user.handsdown', [place], { is_handsup, handsup_reason: '' });
}

function giveWay(site: Site, { room, member }: Place) {
  const next = stranger(member.video_status === 1);
  takeFrom(site, room, member);
  come(site, room, [next]);
}

/** Adds people who come, open and close their microphones, raise hands and go, some of them with a camera. */
export function addCrowd(site: Site, room: Meeting, people: number, cameras: number) {
  const crowd = Array.from({ length: people }, (_, index) => stranger(index < cameras));
  for (let first = 0; first < people; first += 50) come(site, room, crowd.slice(first, first + 50));
  const live = () => {
    const there = [...room.members.values()].filter(({ userid }) => !userid);
    if (!there.length) return;
    pick([toggleMicrophone, toggleMicrophone, toggleHand, giveWay])(site, { room, member: pick(there) });
    laterIn(site, room, pace, live);
  };
  laterIn(site, room, pace, live);
}
