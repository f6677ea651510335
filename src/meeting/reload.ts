import { failureText, NO_CONNECTION, SESSION_EXPIRED, UNREADABLE } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { GroupState } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import { ifWanted } from '../core/lifetime';
import type { Meeting } from './Meeting';
import type { Row } from './push/Inbox';

const RETRY_PAUSE = 3000;
const PASSING = [NO_CONNECTION, UNREADABLE];

/**
 * Loads the meeting or its members anew, and takes over the number of the last message that this includes. Answers
 * false when the person is not in the meeting any more.
 */
export const reload = (meeting: Meeting, row: Row) =>
  row === 'seq' ? loadInfo(meeting) : loadMembers(meeting);

async function loadInfo(meeting: Meeting): Promise<boolean> {
  const info = await load(meeting, '同步会议信息失败,', () => httpGetMeetingInfo(meeting.uuid));
  if (!info) return false;
  /** Who was muted with all others may have been allowed to speak since. */
  const isKnown = meeting.stage.value.name === 'inMeeting' && meeting.settings.value.is_mute_all === 1;
  const { groups } = meeting;
  const discussionIsOver =
    info.group?.state === GroupState.ended && groups.group.value?.state === GroupState.running;
  meeting.setInfo(info);
  meeting.inbox.last.seq = info.conf_seq ?? 0;
  if (info.settings?.is_mute_all === 1 && !isKnown) meeting.own.onHostRequireMute();
  if (discussionIsOver) groups.endDiscussion();
  return true;
}

async function loadMembers(meeting: Meeting): Promise<boolean> {
  const list = await load(meeting, '获取成员数据失败, ', () => httpGetAllMemberData(meeting.uuid));
  if (!list) return false;
  const { memlist = [], mem_seq = 0 } = list;
  meeting.members.reload(memlist.filter(({ mem_type }) => mem_type === MemType.meeting));
  meeting.waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  meeting.inbox.last.mem_seq = mem_seq;
  return true;
}

/** Who is in the meeting already stays there while the network is away. */
async function load<T>(
  meeting: Meeting,
  failure: string,
  ask: () => Promise<Outcome<T>>,
): Promise<T | undefined> {
  for (;;) {
    const reply = await ifWanted(meeting.signal, ask());
    if (!reply || reply.ok) return reply?.value;
    if (reply.error === SESSION_EXPIRED) return undefined;
    const isComing = meeting.stage.value.name === 'connecting';
    if (!isComing && isResult(reply.error, ResultCode.noSuchMeeting)) return void meeting.ended();
    if (isComing || !PASSING.includes(reply.error)) {
      meeting.fail(failure + failureText(reply.error));
      return undefined;
    }
    if (!(await clock.sleep(RETRY_PAUSE, meeting.signal))) return undefined;
  }
}
