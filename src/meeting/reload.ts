import { isRetryable } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import type { CreateMeetModel } from '../api/records/meeting';
import { type MemberList, MemType } from '../api/records/member';
import { clock } from '../core/clock';
import { type JoinError, requestError } from './joinErrors';
import type { Meeting } from './Meeting';
import { type Membership, membershipByError, membershipIn, syncMembership } from './membership';
import { followPhoneCameras } from './phoneCameras';
import type { Sequence } from './push/Inbox';
import { LIST_TIMEOUT_MS, RETRY_DELAY_MS, randomDelay, withTimeout } from './retry';

/** When all is looked at once more, or up to twice as late: not all ask at one time. */
const SECOND_RELOAD_MS = 15_000;
/** So long a busy service keeps nobody out who is on the way in. */
const MAX_BUSY_MS = 15_000;

/** The list on the way in lacks the person: it may be older than their join. */
export const UNLISTED: JoinError = { why: 'failed', message: '', cause: 'missing' };

/** Takes what was missed: any push may get lost. What the service doesn't tell is loaded. */
export async function catchUp(meeting: Meeting) {
  // nothing but the push channel, or the answer to this, lets in those who wait
  if (meeting.isInWaitingRoom) await syncMembership(meeting);
  else if (await meeting.inbox.fetchMissed()) {
    await meeting.groups.refreshFromMain();
    // push messages about other rooms have no number here, so a lost one isn't noticed
    meeting.events.emit('MeetingGroupOrGroupMemberChange');
  } else if ((await syncMembership(meeting)) !== 'gone') await reload(meeting);
}

/**
 * Loads the meeting and its members, or them alone. What the meeting tells may have changed its members without a word:
 * they come after it. On the way in it answers what has refused that; whoever is inside goes on asking.
 */
export async function reload(meeting: Meeting, sequence: Sequence = 'seq'): Promise<JoinError | undefined> {
  // who waits needs to know only whether they still do, and may be told nothing else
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

/** Everybody may be in another group now. A list may be older than that without telling so: one more look follows. */
export async function reloadTwice(meeting: Meeting) {
  clock.after(SECOND_RELOAD_MS * (1 + Math.random()), () => void reload(meeting), meeting.signal);
  await randomDelay(meeting);
  await reload(meeting);
}

/** Asks until there is an answer that can be taken over. News of that row wait for each answer, not for the next question. */
async function load<T extends CreateMeetModel | MemberList>(
  meeting: Meeting,
  sequence: Sequence,
  what: string,
  ask: (uuid: string) => Promise<Outcome<T>>,
  apply: (meeting: Meeting, answer: T) => Promise<Membership>,
): Promise<JoinError | undefined> {
  const { uuid, inbox, signal } = meeting;
  const latest = meeting.loads[sequence].next();
  const end = clock.elapsed() + MAX_BUSY_MS;
  for (;;) {
    let membership: Membership | undefined;
    const reply = await inbox.run(sequence, async () => {
      const answer = await withTimeout(LIST_TIMEOUT_MS, signal, ask(uuid));
      // a list tells how things are, and news how they came about
      if (answer.ok) await inbox.applyUpTo(sequence, numberOf(answer.value));
      if (answer.ok && !meeting.isLeaving) membership = await apply(meeting, answer.value);
      return answer;
    });
    if (membership === 'inside' || meeting.isLeaving) return undefined;
    if (meeting.isConnecting) {
      if (membership === 'missing') return UNLISTED;
      const mayRetry = !reply.ok && isRetryable(reply.error) && clock.elapsed() < end;
      if (!reply.ok && !mayRetry) return requestError(reply.error, what);
    }
    const isElsewhere = reply.ok || membershipByError(reply.error);
    if (isElsewhere && (await syncMembership(meeting)) === 'gone') return undefined;
    if (!(await clock.sleep(RETRY_DELAY_MS, latest))) return undefined;
  }
}

const numberOf = (list: CreateMeetModel & MemberList) => list.conf_seq ?? list.mem_seq;

async function applyInfo(meeting: Meeting, info: CreateMeetModel): Promise<Membership> {
  meeting.setInfo(info);
  meeting.inbox.lastApplied.seq = info.conf_seq;
  return 'inside';
}

/** Not from a list that has the person elsewhere. Answers where that is. */
async function applyMembers(meeting: Meeting, { memlist = [], mem_seq }: MemberList): Promise<Membership> {
  const { members, invitations, waitingRoom, inbox, share, selfMember } = meeting;
  const membership = membershipIn(memlist, selfMember.memid);
  if (membership === 'waiting' || (membership === 'missing' && !meeting.isConnecting)) return membership;
  // A thousand people are read in one breath and take their seats in the next: in between the screen goes on.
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
