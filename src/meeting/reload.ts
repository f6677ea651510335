import { isTemporary } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import type { CreateMeetModel } from '../api/records/meeting';
import { type MemberList, MemType } from '../api/records/member';
import { clock } from '../core/clock';
import type { Meeting } from './Meeting';
import { type Obstacle, refusal } from './obstacles';
import { LONGEST_LIST, PAUSE, within } from './patiently';
import { followPhoneCameras } from './phoneCameras';
import type { Row } from './push/Inbox';
import { bringToPlace, placeByRefusal } from './whereabouts';

/** They are worth a wait: no list tells what has ended and begun again meanwhile. */
const LONGEST_NEWS = 15_000;

/**
 * Takes what was missed: any push may get lost. While the push channel `wasAway`, so was what has no number: then
 * everything is loaded. Answers whether the person is still where they were.
 */
export async function catchUp(meeting: Meeting, wasAway = false): Promise<boolean> {
  const { inbox, members, groups } = meeting;
  // nothing but the push channel, or the answer to this, lets in those who wait
  if (meeting.isAtTheDoor) return bringToPlace(meeting);
  const isTold = await inbox.fetchMissed(LONGEST_NEWS);
  if (!isTold && !(await bringToPlace(meeting))) return false;
  if (wasAway || !isTold || members.listedAs !== 'inside') return reloadAll(meeting);
  await groups.follow();
  return !meeting.hasLeft;
}

/** Loads everything, and lets whoever shows the groups look again. */
export async function reloadAll(meeting: Meeting): Promise<boolean> {
  await reload(meeting);
  if (!meeting.hasLeft) meeting.events.emit('MeetingGroupOrGroupMemberChange');
  return !meeting.hasLeft;
}

/**
 * Loads the meeting and its members, or them alone. What the meeting tells may have changed its members without a word:
 * they come after it. On the way in it answers what has refused that; whoever is inside goes on asking.
 */
export async function reload(meeting: Meeting, row: Row = 'seq'): Promise<Obstacle | undefined> {
  // who waits needs to know only whether they still do, and may be told nothing else
  if (meeting.isAtTheDoor) return void (await bringToPlace(meeting));
  if (row === 'seq') {
    const obstacle = await load(meeting, row, '同步会议信息失败,', httpGetMeetingInfo, takeInfo);
    if (obstacle || meeting.hasLeft) return obstacle;
    await meeting.groups.follow();
  }
  return load(meeting, 'mem_seq', '获取成员数据失败, ', httpGetAllMemberData, takeMembers);
}

/** Asks until there is an answer that can be taken over. News of that row wait for each answer, not for the next question. */
async function load<T>(
  meeting: Meeting,
  row: Row,
  what: string,
  ask: (uuid: string) => Promise<Outcome<T>>,
  take: (meeting: Meeting, answer: T) => Promise<boolean>,
): Promise<Obstacle | undefined> {
  const { uuid, inbox, signal, stay } = meeting;
  for (;;) {
    let isTaken = false;
    const reply = await inbox.run(row, async () => {
      const answer = await within(LONGEST_LIST, signal, ask(uuid));
      isTaken = answer.ok && !meeting.hasLeft && (await take(meeting, answer.value));
      return answer;
    });
    if (isTaken || meeting.hasLeft) return undefined;
    if (!reply.ok && meeting.isComing && !(stay.hasArrived && isTemporary(reply.error)))
      return refusal(reply.error, what);
    const isElsewhere = reply.ok || placeByRefusal(reply.error);
    if (isElsewhere && !(await bringToPlace(meeting))) return undefined;
    if (!(await clock.sleep(PAUSE, signal))) return undefined;
  }
}

async function takeInfo(meeting: Meeting, info: CreateMeetModel) {
  meeting.setInfo(info);
  meeting.inbox.last.seq = info.conf_seq;
  return true;
}

/** Not from a list that has the person elsewhere. */
async function takeMembers(meeting: Meeting, { memlist = [], mem_seq }: MemberList) {
  const { members, invitations, waitingRoom, inbox, share } = meeting;
  const place = members.findSelf(memlist);
  if (place && place !== 'inside' && !meeting.isComing) return false;
  // A thousand people are read in one breath and take their seats in the next: in between the screen goes on.
  if (!(await clock.sleep(0, meeting.signal))) return false;
  const inside = memlist.filter(({ mem_type }) => mem_type === MemType.meeting);
  invitations.here(inside);
  members.reload(inside);
  meeting.heedMuteAll(true);
  followPhoneCameras(meeting, inside);
  waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  inbox.last.mem_seq = mem_seq;
  if (meeting.isComing) return true;
  share.giveWay();
  share.tellEnd();
  return true;
}
