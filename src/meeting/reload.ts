import { isRetryable } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import type { CreateMeetModel } from '../api/records/meeting';
import { type MemberList, MemType } from '../api/records/member';
import { clock } from '../core/clock';
import { type JoinError, requestError } from './joinErrors';
import type { Meeting } from './Meeting';
import { type Membership, membershipIn, syncMembership } from './membership';
import { followPhoneCameras } from './phoneCameras';
import type { Sequence } from './push/Inbox';
import { LIST_TIMEOUT_MS, RETRY_DELAY_MS, randomDelay, withTimeout } from './retry';

/** The shortest time until the second reload. A random time is added, so that not all members reload at once. */
const SECOND_RELOAD_DELAY_MS = 15_000;
/** How long to retry during a join while the service is busy. */
const JOIN_RETRY_LIMIT_MS = 15_000;

/** The member list lacks the user who is joining. That isn't final, because the list may be older than the join. */
export const NOT_LISTED_YET: JoinError = { why: 'failed', message: '', cause: 'missing' };

/** Fetches missed push messages. If the service doesn't return them, everything is loaded again. */
export async function catchUp(meeting: Meeting) {
  // the push message that admits a waiting user may have been lost
  if (meeting.isInWaitingRoom) await syncMembership(meeting);
  else if (await meeting.inbox.fetchMissed()) {
    await meeting.groups.refreshFromMain();
    // push messages about other rooms have no number here, so a lost one isn't noticed
    meeting.events.emit('MeetingGroupOrGroupMemberChange');
  } else if ((await syncMembership(meeting)) !== 'gone') await reload(meeting);
}

/**
 * Loads the meeting and then its members, or with 'mem_seq' only the members. During a join, it returns why that
 * failed. Later it retries until it succeeds.
 */
export async function reload(meeting: Meeting, sequence: Sequence = 'seq'): Promise<JoinError | undefined> {
  // a waiting user may only ask whether they are still waiting
  if (meeting.isInWaitingRoom) return void (await syncMembership(meeting));
  if (sequence === 'seq') {
    const joinError = await load(meeting, sequence, '同步会议信息失败,', httpGetMeetingInfo, applyInfo);
    if (joinError || meeting.isLeaving) return joinError;
    await meeting.groups.refreshFromMain();
  }
  const joinError = await load(meeting, 'mem_seq', '获取成员数据失败, ', httpGetAllMemberData, applyMembers);
  if (!meeting.isLeaving) meeting.events.emit('MeetingGroupOrGroupMemberChange');
  return joinError;
}

/** Loads everything again some time later, because the latest response may be out of date. */
export function reloadLater(meeting: Meeting) {
  clock.after(SECOND_RELOAD_DELAY_MS * (1 + Math.random()), () => void reload(meeting), meeting.signal);
}

/** Loads everything now and some time later. */
export async function reloadTwice(meeting: Meeting) {
  reloadLater(meeting);
  await randomDelay(meeting);
  await reload(meeting);
}

/**
 * Requests a record until it can be applied. Push messages of that sequence wait during each request, but not between
 * two requests.
 */
async function load<T extends CreateMeetModel | MemberList>(
  meeting: Meeting,
  sequence: Sequence,
  failureText: string,
  request: (uuid: string) => Promise<Outcome<T>>,
  apply: (meeting: Meeting, record: T) => Promise<Membership>,
): Promise<JoinError | undefined> {
  const { uuid, inbox, signal } = meeting;
  const latest = meeting.loads[sequence].next();
  const end = clock.elapsed() + JOIN_RETRY_LIMIT_MS;
  for (;;) {
    let membership: Membership | undefined;
    const reply = await inbox.run(sequence, async () => {
      const response = await withTimeout(LIST_TIMEOUT_MS, signal, request(uuid));
      if (!response.ok) return response;
      // the record has the current state, but only push messages tell what happened, such as a second recording
      const isUpToDate = await inbox.applyUpTo(sequence, numberOf(response.value));
      const last = inbox.lastApplied[sequence];
      if (!meeting.isLeaving) membership = await apply(meeting, response.value);
      // The service rejects the request for missed messages while it lists the user in another room. They are fetched
      // when the user returns.
      if (!isUpToDate) inbox.lastApplied[sequence] = last;
      return response;
    });
    if (membership === 'inside' || meeting.isLeaving) return undefined;
    if (meeting.isConnecting) {
      if (membership === 'missing') return NOT_LISTED_YET;
      const mayRetry = !reply.ok && isRetryable(reply.error) && clock.elapsed() < end;
      if (!reply.ok && !mayRetry) return requestError(reply.error, failureText);
    }
    const isElsewhere = reply.ok || !isRetryable(reply.error);
    if (isElsewhere && (await syncMembership(meeting)) === 'gone') return undefined;
    if (!(await clock.sleep(RETRY_DELAY_MS, latest))) return undefined;
  }
}

const numberOf = (record: CreateMeetModel & MemberList) => record.conf_seq ?? record.mem_seq;

async function applyInfo(meeting: Meeting, info: CreateMeetModel): Promise<Membership> {
  meeting.setInfo(info);
  // the service may leave out a 0
  meeting.inbox.lastApplied.seq = info.conf_seq ?? 0;
  return 'inside';
}

/** Applies a member list, unless it has the user in another room. Returns what it says about them. */
async function applyMembers(meeting: Meeting, { memlist = [], mem_seq }: MemberList): Promise<Membership> {
  const { members, invitations, waitingRoom, inbox, share, selfMember } = meeting;
  const membership = membershipIn(memlist, selfMember.memid);
  if (membership === 'waiting' || (membership === 'missing' && !meeting.isConnecting)) return membership;
  // parsing a list of a thousand members has taken some time, so the page may update before they are applied
  if (!(await clock.sleep(0, meeting.signal))) return membership;
  const inside = memlist.filter(({ mem_type }) => mem_type === MemType.meeting);
  invitations.removeArrived(inside);
  members.reload(inside);
  meeting.applyMuteAll(true);
  followPhoneCameras(meeting, inside);
  waitingRoom.reload(memlist.filter(({ mem_type }) => mem_type === MemType.waiting));
  inbox.lastApplied.mem_seq = mem_seq;
  if (meeting.isConnecting) return membership;
  share.yieldToLaterShare();
  share.reportMissedEnd();
  return membership;
}
