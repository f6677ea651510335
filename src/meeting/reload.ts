import { isTemporary } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import type { CreateMeetModel } from '../api/records/meeting';
import { type MemberList, MemType } from '../api/records/member';
import { clock } from '../core/clock';
import type { Meeting } from './Meeting';
import { type Obstacle, refusal } from './obstacles';
import { LONGEST_LIST, ownTurn, PAUSE, within } from './patiently';
import { followPhoneCameras } from './phoneCameras';
import type { Row } from './push/Inbox';
import { bringToPlace, type Place, placeByRefusal, placeIn } from './whereabouts';

/** When all is looked at once more, or up to twice as late: not all ask at one time. */
const SECOND_LOOK = 15_000;
/** So long a busy service keeps nobody out who is on the way in. */
const LONGEST_WAY = 15_000;

/** The list on the way in lacks the person: it may be older than their join. */
export const UNLISTED: Obstacle = { why: 'failed', message: '', by: 'missing' };

/** Takes what was missed: any push may get lost. What the service doesn't tell is loaded. */
export async function catchUp(meeting: Meeting) {
  // nothing but the push channel, or the answer to this, lets in those who wait
  if (meeting.isAtTheDoor) await bringToPlace(meeting);
  else if (await meeting.inbox.fetchMissed()) {
    await meeting.groups.follow();
    // push messages about other rooms have no number here, so a lost one isn't noticed
    meeting.events.emit('MeetingGroupOrGroupMemberChange');
  } else if ((await bringToPlace(meeting)) !== 'gone') await reload(meeting);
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
  const obstacle = await load(meeting, 'mem_seq', '获取成员数据失败, ', httpGetAllMemberData, takeMembers);
  if (!meeting.hasLeft) meeting.events.emit('MeetingGroupOrGroupMemberChange');
  return obstacle;
}

/** Everybody may be in another group now. A list may be older than that without telling so: one more look follows. */
export async function reloadTwice(meeting: Meeting) {
  clock.after(SECOND_LOOK * (1 + Math.random()), () => void reload(meeting), meeting.signal);
  await ownTurn(meeting);
  await reload(meeting);
}

/** Asks until there is an answer that can be taken over. News of that row wait for each answer, not for the next question. */
async function load<T extends CreateMeetModel | MemberList>(
  meeting: Meeting,
  row: Row,
  what: string,
  ask: (uuid: string) => Promise<Outcome<T>>,
  take: (meeting: Meeting, answer: T) => Promise<Place>,
): Promise<Obstacle | undefined> {
  const { uuid, inbox, signal } = meeting;
  const latest = meeting.loads[row].next();
  const end = clock.elapsed() + LONGEST_WAY;
  for (;;) {
    let place: Place | undefined;
    const reply = await inbox.run(row, async () => {
      const answer = await within(LONGEST_LIST, signal, ask(uuid));
      // a list tells how things are, and news how they came about
      if (answer.ok) await inbox.takeUpTo(row, numberOf(answer.value));
      if (answer.ok && !meeting.hasLeft) place = await take(meeting, answer.value);
      return answer;
    });
    if (place === 'inside' || meeting.hasLeft) return undefined;
    if (meeting.isComing) {
      if (place === 'missing') return UNLISTED;
      const isPassing = !reply.ok && isTemporary(reply.error) && clock.elapsed() < end;
      if (!reply.ok && !isPassing) return refusal(reply.error, what);
    }
    const isElsewhere = reply.ok || placeByRefusal(reply.error);
    if (isElsewhere && (await bringToPlace(meeting)) === 'gone') return undefined;
    if (!(await clock.sleep(PAUSE, latest))) return undefined;
  }
}

const numberOf = (list: CreateMeetModel & MemberList) => list.conf_seq ?? list.mem_seq;

async function takeInfo(meeting: Meeting, info: CreateMeetModel): Promise<Place> {
  meeting.setInfo(info);
  meeting.inbox.last.seq = info.conf_seq;
  return 'inside';
}

/** Not from a list that has the person elsewhere. Answers where that is. */
async function takeMembers(meeting: Meeting, { memlist = [], mem_seq }: MemberList): Promise<Place> {
  const { members, invitations, waitingRoom, inbox, share, selfMember } = meeting;
  const place = placeIn(memlist, selfMember.memid);
  if (place === 'waiting' || (place === 'missing' && !meeting.isComing)) return place;
  // A thousand people are read in one breath and take their seats in the next: in between the screen goes on.
  if (!(await clock.sleep(0, meeting.signal))) return place;
  const inside = memlist.filter(({ mem_type }) => mem_type === MemType.meeting);
  invitations.here(inside);
  members.reload(inside);
  meeting.heedMuteAll(true);
  followPhoneCameras(meeting, inside);
  waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  inbox.last.mem_seq = mem_seq;
  if (meeting.isComing) return place;
  share.giveWay();
  share.tellEnd();
  return place;
}
