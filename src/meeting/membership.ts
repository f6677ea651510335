import { type HttpErrorModel, isRetryable } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { type MemberDataModel, MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { RECONNECT_TIMEOUT_MS } from '../media/waitFor';
import { CONFIRMATIONS } from './joinLimits';
import type { Meeting } from './Meeting';
import {
  LIST_TIMEOUT_MS,
  REQUEST_TIMEOUT_MS,
  RETRY_DELAY_MS,
  randomDelay,
  withRetry,
  withTimeout,
} from './retry';

/*
 * The one place that decides whether somebody stays in a meeting. Requests, pushes and the SFU only give reason to ask
 * where the service has them.
 */

const log = logger('Membership');

const SECOND_CHECK_MS = 10_000;
/** The `status` of a running meeting. */
const RUNNING = 1;

export const JOINED_ELSEWHERE = '您已在别处入会或被移出会议';

/** Where the service has the person at this device, as one room of the meeting tells. */
export type Membership = 'inside' | 'waiting' | 'missing' | 'removed' | 'over';

/** What a refusal says of that; most say nothing. */
export function membershipByError(error: HttpErrorModel): 'missing' | 'removed' | 'over' | undefined {
  if (isResult(error, ResultCode.noSuchMeeting)) return 'over';
  if (isResult(error, ResultCode.removed)) return 'removed';
  return isResult(error, ResultCode.denied) ? 'missing' : undefined;
}

/** Nobody needs to ask again. */
export const endsMembership = (error: HttpErrorModel) => /over|removed/.test(membershipByError(error) ?? '');

/** Asks about one room until there is an answer; nothing if that tells nothing. */
async function fetchMembership(meeting: Meeting, room = meeting.uuid): Promise<Membership | undefined> {
  const { selfMember, waitingRoom, isInWaitingRoom, signal } = meeting;
  const ask = () => withTimeout(LIST_TIMEOUT_MS, signal, httpGetAllMemberData(room));
  const list = await withRetry(signal, RECONNECT_TIMEOUT_MS, ask);
  if (!list?.ok) return list && membershipByError(list.error);
  const membership = membershipIn(list.value.memlist ?? [], selfMember.memid);
  if (isInWaitingRoom && membership === 'waiting') waitingRoom.add([{ memid: selfMember.memid }]);
  return membership;
}

/** Where a list has somebody. */
export function membershipIn(records: readonly MemberDataModel[], memid: string): Membership {
  const record = records.find((one) => one.memid === memid);
  if (!record) return 'missing';
  return record.mem_type === MemType.waiting ? 'waiting' : 'inside';
}

/** Whether the service describes this meeting or group as over. Without a response, it isn't. */
async function isOver({ signal }: Meeting, uuid: string | undefined): Promise<boolean> {
  const info = await withTimeout(REQUEST_TIMEOUT_MS, signal, httpGetMeetingInfo(uuid));
  if (!info.ok) return membershipByError(info.error) === 'over';
  return (info.value.status ?? RUNNING) !== RUNNING;
}

/** Where they are if they are not here. Whoever is gone from one room may be in another, or at the door of the meeting. */
export async function locate(
  meeting: Meeting,
  trigger?: Trigger,
): Promise<keyof typeof CONFIRMATIONS | undefined> {
  const { isMainMeeting, mainUuid } = meeting.groups;
  const here = trigger === 'room ended' ? 'over' : await fetchMembership(meeting);
  const isGone = here === 'missing' || (here === 'over' && !isMainMeeting.value);
  if (!isGone) return here;
  const main = isMainMeeting.value ? here : await fetchMembership(meeting, mainUuid);
  if (main === 'inside') return 'mainMeeting';
  if (main !== 'missing') return main;
  if (await isOver(meeting, mainUuid)) return 'over';
  const group = await locateInGroups(meeting);
  // who sits in a group that has ended returns, also where the meeting doesn't list them, but not where it refuses them
  const mayReturn = group === 'missing' && here === 'over' && trigger !== 'refused';
  return mayReturn ? 'mainMeeting' : group;
}

/** They may have been moved to a group without a word that was heard, even before they knew of any. */
async function locateInGroups({ uuid, groups, members, selfMember, signal }: Meeting) {
  const everybody = await withRetry(signal, RECONNECT_TIMEOUT_MS, groups.getGroupMeetingAllMember);
  if (!everybody || (!everybody.ok && isRetryable(everybody.error))) return undefined;
  const list = everybody.ok ? everybody.value : [];
  const self = list.find(({ memid }) => memid === selfMember.memid);
  if (!self?.group_uuid || self.group_uuid === uuid) return 'missing';
  // the rest of an old list would undo the latest news
  members.update([{ memid: self.memid, group_uuid: self.group_uuid }]);
  return 'group';
}

/** What has told that the person is here no more. */
type Trigger = 'moved' | 'refused' | 'room ended' | 'media room closed';

/**
 * Brings the person to where the service has them, once that is sure. Answers whether they are `here` or `gone` from here;
 * nothing as long as nobody knows better than that they are here.
 */
export async function syncMembership(
  meeting: Meeting,
  trigger?: Trigger,
): Promise<'here' | 'gone' | undefined> {
  const { uuid, waitingRoom, selfMember, isInWaitingRoom } = meeting;
  const here = isInWaitingRoom ? 'waiting' : 'inside';
  let before: string | undefined;
  // a sign counts as an answer
  let confirmations = trigger ? 1 : 0;
  for (;;) {
    const found = await locate(meeting, trigger);
    if (meeting.isLeaving) return 'gone';
    if (found === here) return 'here';
    if (found === 'missing' && meeting.roomClient.engine.hasLeftToRejoin) {
      meeting.rejoin();
      return 'gone';
    }
    // on the way in a list may not have them yet, and those who wait may be told nothing at all
    const isListed = waitingRoom.waitingMembers.value.some(({ memid }) => memid === selfMember.memid);
    const isUnproven = found === 'missing' && (meeting.isConnecting || (isInWaitingRoom && !isListed));
    if (!found || isUnproven) return undefined;
    confirmations = before && found !== before ? 1 : confirmations + 1;
    before = found;
    const isSure = confirmations >= CONFIRMATIONS[found];
    log.warning(`${uuid}: not ${here} but ${found}${trigger ? `, ${trigger}` : ''}${isSure ? ', sure' : ''}`);
    if (isSure) {
      moveTo(meeting, found, trigger);
      return 'gone';
    }
    if (!(await clock.sleep(RETRY_DELAY_MS, meeting.signal))) return 'gone';
  }
}

/**
 * A room has ended, and the push message doesn't say which. It may be the meeting or only a group. The service may describe it as
 * running for some more seconds, so it is asked twice.
 */
export async function findEndedRoom(meeting: Meeting) {
  const { isMainMeeting, mainUuid } = meeting.groups;
  for (const delay of [0, SECOND_CHECK_MS]) {
    if (!(await clock.sleep(delay, meeting.signal)) || !(await randomDelay(meeting))) return;
    const isMeetingOver = await isOver(meeting, mainUuid);
    const isGroupOver = !isMeetingOver && !isMainMeeting.value && (await isOver(meeting, meeting.uuid));
    if (meeting.isLeaving) return;
    if (isMeetingOver) return meeting.ended();
    if ((await syncMembership(meeting, isGroupOver ? 'room ended' : undefined)) === 'gone') return;
  }
}

function moveTo(meeting: Meeting, membership: keyof typeof CONFIRMATIONS, trigger?: Trigger) {
  switch (membership) {
    case 'inside':
      return meeting.hostRequireJoinMeeting(meeting.joinReplyFor(JoinType.join));
    case 'mainMeeting':
      return void meeting.backMainMeeting();
    case 'group':
      return void meeting.joinMeetingGroupDiscussion({ uuid: meeting.selfMember.group_uuid });
    case 'waiting':
      return meeting.goToWaitingRoom();
    case 'removed':
      return meeting.hostKickOutMeeting();
    case 'over':
      return meeting.ended();
    case 'missing':
      if (meeting.isInWaitingRoom) meeting.leaveMeeting('您已不在等待室中');
      else if (trigger) meeting.leaveMeeting(JOINED_ELSEWHERE);
      else meeting.connectionLost();
  }
}
