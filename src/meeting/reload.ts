import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { GroupState } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { clock } from '../core/clock';
import type { Meeting } from './Meeting';
import { notHere } from './notHere';
import { patiently } from './patiently';
import { followPhoneCameras } from './phoneCameras';
import type { Row } from './push/Inbox';

/**
 * Loads the meeting or its members anew, and takes over the number of the last message that this includes. Answers
 * false when the person is not in the meeting any more.
 */
export const reload = (meeting: Meeting, row: Row) =>
  row === 'seq' ? loadInfo(meeting) : loadMembers(meeting);

/** The same for both, at once. */
export async function reloadAll(meeting: Meeting, refused = notHere): Promise<boolean> {
  const isHere = await Promise.all([loadInfo(meeting, refused), loadMembers(meeting, refused)]);
  return isHere.every(Boolean);
}

/**
 * Both on the way into the media room, to save time. The service may know the meeting and its members only once that is
 * open: a refusal means nothing yet.
 */
export async function loadEarly(meeting: Meeting): Promise<boolean> {
  meeting.isKnown = (await reloadAll(meeting, async () => {})) && meeting.members.isSelfNamed;
  return meeting.isKnown;
}

async function loadInfo(meeting: Meeting, refused = notHere): Promise<boolean> {
  const info = await load(meeting, refused, '同步会议信息失败,', () => httpGetMeetingInfo(meeting.uuid));
  if (!info) return false;
  /** Who was muted with all others may have been allowed to speak since. */
  const wasMuted = meeting.settings.value.is_mute_all === 1;
  const { groups } = meeting;
  const wasRunning = groups.group.value.state === GroupState.running;
  meeting.setInfo(info);
  meeting.inbox.last.seq = info.conf_seq ?? 0;
  if (info.settings?.is_mute_all === 1 && !wasMuted) meeting.own.onHostRequireMute();
  await groups.reload();
  if (wasRunning && groups.group.value.state === GroupState.ended) groups.endDiscussion();
  return !meeting.signal.aborted;
}

async function loadMembers(meeting: Meeting, refused = notHere): Promise<boolean> {
  const list = await load(meeting, refused, '获取成员数据失败, ', () => httpGetAllMemberData(meeting.uuid));
  if (!list) return false;
  const { memlist = [], mem_seq = 0 } = list;
  // A thousand people are read in one breath and take their seats in the next: in between the screen goes on.
  if (!(await clock.sleep(0, meeting.signal))) return false;
  const inside = memlist.filter(({ mem_type }) => mem_type === MemType.meeting);
  meeting.invitations.here(inside);
  meeting.members.reload(inside);
  followPhoneCameras(meeting, inside);
  meeting.waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  meeting.inbox.last.mem_seq = mem_seq;
  return true;
}

async function load<T>(
  meeting: Meeting,
  refused: typeof notHere,
  failure: string,
  ask: () => Promise<Outcome<T>>,
): Promise<T | undefined> {
  if (meeting.way.isMovingOn) return undefined;
  const { name } = meeting.stage.value;
  const patience = name === 'connecting' ? 0 : Number.POSITIVE_INFINITY;
  const reply = await patiently(meeting.signal, patience, ask, () => meeting.inbox.letThrough());
  const hasMovedOn = meeting.way.isMovingOn || meeting.stage.value.name !== name;
  if (!reply || hasMovedOn) return undefined;
  if (reply.ok) return reply.value;
  await refused(meeting, reply.error, failure);
  return undefined;
}
