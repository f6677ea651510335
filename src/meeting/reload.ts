import { isPassing, isTemporary } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { GroupState } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { clock } from '../core/clock';
import { failed, type Result } from '../core/result';
import type { Meeting } from './Meeting';
import { type Obstacle, refusal } from './obstacles';
import { PAUSE, within } from './patiently';
import { followPhoneCameras } from './phoneCameras';
import type { Row } from './push/Inbox';
import { payloadsOf } from './push/message';
import { bringToPlace, placeByRefusal } from './whereabouts';

/** On the first way in: the list of a thousand members takes its time on a slow line. */
const LONGEST_LIST = 10_000;
/** How long until the next look at what was loaded. */
const LOOK = 10_000;

/** What was loaded; or what refused it, and nothing if the person went elsewhere. */
type Loaded<T> = Result<T, Obstacle | undefined>;

/**
 * Loads the meeting with its members anew, or them alone, and takes over the number of the last message that this
 * includes. On the way in it answers what has refused that. Whoever is inside goes on asking.
 */
export function reload(meeting: Meeting, row: Row): Promise<Obstacle | undefined> {
  lookAgain(meeting);
  return row === 'seq' ? loadAll(meeting) : loadMembers(meeting);
}

export const reloadAll = (meeting: Meeting) => reload(meeting, 'seq');

/** News that the meeting includes may have changed its members without a word: they come after it. */
const loadAll = async (meeting: Meeting) => (await loadInfo(meeting)) ?? loadMembers(meeting);

/**
 * One answer may be out of date, or lack somebody: everything is looked at again, later and later, until that brings no
 * news. Not all who have asked at one time do so at one time.
 */
function lookAgain(meeting: Meeting, pause = LOOK) {
  const { inbox, members, looks } = meeting;
  const look = async () => {
    const before = members.records;
    await loadAll(meeting);
    const after = members.records;
    if (after.size !== before.size || [...after].some((record) => !before.has(record)))
      lookAgain(meeting, 2 * pause);
  };
  clock.after(pause * (1 + Math.random()), () => inbox.run(look), looks.next());
}

/** Nothing was heard for a while: takes what was missed. */
export async function keepUp(meeting: Meeting) {
  const isTold = !meeting.isAtTheDoor && (await meeting.inbox.catchUp());
  // nothing but the push channel, or the answer to this, lets in those who wait
  if (!isTold) await bringToPlace(meeting);
  // a group that was replaced is told nothing any more
  if (!meeting.groups.isMainMeeting.value) meeting.inbox.run(() => followGroups(meeting));
}

/** After a time in which nothing could be heard. Answers whether the person is still where they were. */
export async function catchUp(meeting: Meeting): Promise<boolean> {
  if (meeting.isAtTheDoor) {
    await loadInfo(meeting);
    return bringToPlace(meeting);
  }
  await reloadAll(meeting);
  if (!meeting.hasLeft) meeting.events.emit('MeetingGroupOrGroupMemberChange');
  return !meeting.hasLeft;
}

async function loadInfo(meeting: Meeting): Promise<Obstacle | undefined> {
  const info = await load(meeting, '同步会议信息失败,', () => httpGetMeetingInfo(meeting.uuid));
  if (!info.ok) return info.error;
  const { groups, inbox } = meeting;
  const wasRunning = groups.group.value.state === GroupState.running;
  if (inbox.last.seq !== info.value.conf_seq) await hearSettings(meeting);
  meeting.setInfo(info.value);
  inbox.last.seq = info.value.conf_seq;
  await followGroups(meeting, wasRunning);
  return undefined;
}

/** That all are muted may have ended and begun again meanwhile, and then counts once more. */
async function hearSettings(meeting: Meeting) {
  const { memory, inbox } = meeting;
  if (!memory.isMuteAllHeeded || inbox.last.seq === undefined) return;
  const news = await meeting.newsAfter('seq', inbox.last.seq);
  const changes = news.ok ? payloadsOf('conf.setting_changed', news.value) : [];
  for (const { settings = {} } of changes) meeting.changeSettings(settings);
}

/** Who is in a group hears only from the main meeting that the discussion is over. */
export async function followGroups(
  { groups }: Meeting,
  wasRunning = groups.group.value.state === GroupState.running,
) {
  await groups.reload();
  if (wasRunning && groups.group.value.state === GroupState.ended) groups.endDiscussion();
}

async function loadMembers(meeting: Meeting): Promise<Obstacle | undefined> {
  const list = await load(meeting, '获取成员数据失败, ', () => httpGetAllMemberData(meeting.uuid));
  if (!list.ok) return list.error;
  const { memlist = [], mem_seq } = list.value;
  const place = meeting.members.findSelf(memlist);
  if (place && place !== (meeting.isAtTheDoor ? 'waiting' : 'inside') && !meeting.isComing) {
    const goesOn = (await bringToPlace(meeting)) && (await clock.sleep(PAUSE, meeting.signal));
    return goesOn ? loadMembers(meeting) : undefined;
  }
  // A thousand people are read in one breath and take their seats in the next: in between the screen goes on.
  if (!(await clock.sleep(0, meeting.signal))) return undefined;
  const inside = memlist.filter(({ mem_type }) => mem_type === MemType.meeting);
  meeting.invitations.here(inside);
  const { last } = meeting.inbox;
  const before = last.mem_seq;
  meeting.members.reload(inside);
  meeting.heedMuteAll(true);
  followPhoneCameras(meeting, inside);
  meeting.waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  last.mem_seq = mem_seq;
  if (meeting.isComing) return undefined;
  // who has begun to share meanwhile has taken over
  if (before !== undefined) await meeting.share.settle(before);
  meeting.share.tellEnd();
  return undefined;
}

async function load<T>(meeting: Meeting, what: string, ask: () => Promise<Outcome<T>>): Promise<Loaded<T>> {
  for (;;) {
    const { hasArrived } = meeting.stay;
    const reply = await (hasArrived ? ask() : within(LONGEST_LIST, meeting.signal, ask()));
    if (meeting.hasLeft) return failed(undefined);
    if (reply.ok) return reply;
    const mayWait = meeting.stay.hasArrived && isTemporary(reply.error);
    if (meeting.isComing && !mayWait) return failed(refusal(reply.error, what));
    // the service may tell those who wait nothing
    if (meeting.isAtTheDoor && !isPassing(reply.error)) return failed(undefined);
    if (placeByRefusal(reply.error) && !(await bringToPlace(meeting))) return failed(undefined);
    if (!(await clock.sleep(PAUSE, meeting.signal))) return failed(undefined);
  }
}

/**
 * Both on the way into the media room, to save time. The service may know the meeting and its members only once that is
 * open: a refusal means nothing yet.
 */
export async function loadEarly(meeting: Meeting): Promise<boolean> {
  const obstacle = await reloadAll(meeting);
  meeting.isKnown = !obstacle && meeting.members.listedAs === 'inside';
  return meeting.isKnown;
}
