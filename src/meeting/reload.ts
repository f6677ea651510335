import { isPassing } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { GroupState } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { clock } from '../core/clock';
import { failed, type Result } from '../core/result';
import type { Meeting } from './Meeting';
import { type Obstacle, refusal } from './obstacles';
import { PAUSE } from './patiently';
import { followPhoneCameras } from './phoneCameras';
import type { Row } from './push/Inbox';
import { isStillHere, placeIn } from './whereabouts';

/** What was loaded; or what refused it, and nothing if the person went elsewhere. */
type Loaded<T> = Result<T, Obstacle | undefined>;

/**
 * Loads the meeting or its members anew, and takes over the number of the last message that this includes. On the way
 * in it answers what has refused that. Whoever is inside goes on asking.
 */
export const reload = (meeting: Meeting, row: Row): Promise<Obstacle | undefined> =>
  row === 'seq' ? loadInfo(meeting) : loadMembers(meeting);

/** The same for both. News that the meeting includes may have changed its members without a word: they come after it. */
export const reloadAll = async (meeting: Meeting): Promise<Obstacle | undefined> =>
  (await loadInfo(meeting)) ?? loadMembers(meeting);

/** After a time in which nothing could be heard. Answers whether the person is still where they were. */
export async function catchUp(meeting: Meeting): Promise<boolean> {
  if (meeting.isAtTheDoor) {
    await loadInfo(meeting);
    return isStillHere(meeting);
  }
  await reloadAll(meeting);
  if (!meeting.hasLeft) meeting.events.emit('MeetingGroupOrGroupMemberChange');
  return !meeting.hasLeft;
}

async function loadInfo(meeting: Meeting): Promise<Obstacle | undefined> {
  const info = await load(meeting, '同步会议信息失败,', () => httpGetMeetingInfo(meeting.uuid));
  if (!info.ok) return info.error;
  const { groups } = meeting;
  const wasRunning = groups.group.value.state === GroupState.running;
  meeting.setInfo(info.value);
  meeting.inbox.last.seq = info.value.conf_seq ?? 0;
  await groups.reload();
  if (wasRunning && groups.group.value.state === GroupState.ended) groups.endDiscussion();
  return undefined;
}

async function loadMembers(meeting: Meeting): Promise<Obstacle | undefined> {
  const list = await load(meeting, '获取成员数据失败, ', () => httpGetAllMemberData(meeting.uuid));
  if (!list.ok) return list.error;
  const { memlist = [], mem_seq = 0 } = list.value;
  const place = meeting.members.findSelf(memlist);
  if (place && place !== meeting.place && !meeting.isComing) {
    const goesOn = (await isStillHere(meeting)) && (await pause(meeting));
    return goesOn ? loadMembers(meeting) : undefined;
  }
  // A thousand people are read in one breath and take their seats in the next: in between the screen goes on.
  if (!(await clock.sleep(0, meeting.signal))) return undefined;
  const inside = memlist.filter(({ mem_type }) => mem_type === MemType.meeting);
  meeting.invitations.here(inside);
  meeting.members.reload(inside);
  followPhoneCameras(meeting, inside);
  meeting.waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  meeting.inbox.last.mem_seq = mem_seq;
  return undefined;
}

async function load<T>(meeting: Meeting, what: string, ask: () => Promise<Outcome<T>>): Promise<Loaded<T>> {
  for (;;) {
    const reply = await ask();
    if (meeting.hasLeft) return failed(undefined);
    if (reply.ok) return reply;
    if (meeting.isComing) return failed(refusal(reply.error, what));
    // the service may tell those who wait nothing
    if (meeting.isAtTheDoor && !isPassing(reply.error)) return failed(undefined);
    if (placeIn(reply.error) && !(await isStillHere(meeting))) return failed(undefined);
    if (!(await pause(meeting))) return failed(undefined);
  }
}

function pause({ inbox, signal }: Meeting): Promise<boolean> {
  inbox.letThrough();
  return clock.sleep(PAUSE, signal);
}

/**
 * Both on the way into the media room, to save time. The service may know the meeting and its members only once that is
 * open: a refusal means nothing yet.
 */
export async function loadEarly(meeting: Meeting): Promise<boolean> {
  const obstacle = await reloadAll(meeting);
  meeting.isKnown = !obstacle && meeting.members.selfPlace === 'inside';
  return meeting.isKnown;
}
