import { type HttpErrorModel, isRetryable } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { type MemberDataModel, MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { RECONNECT_TIMEOUT_MS } from '../media/waitFor';
import { NEEDED_CONFIRMATIONS } from './joinLimits';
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
 * Only this module decides whether the user stays in a room. A rejected request, a push message or a closed media room
 * is just a reason to ask the service where it lists the user.
 */

const log = logger('Membership');

const END_RECHECK_DELAY_MS = 10_000;
const JOIN_AGAIN_AFTER_MS = 60_000;
const MEETING_RUNNING = 1;

export const JOINED_ELSEWHERE = '您已在别处入会或被移出会议';

/** What the service says about the user in one room. */
export type Membership = 'inside' | 'waiting' | 'missing' | 'removed' | 'over';

/** What an error code says about the membership. Most of them say nothing. */
export function membershipByError(error: HttpErrorModel): 'missing' | 'removed' | 'over' | undefined {
  if (isResult(error, ResultCode.noSuchMeeting)) return 'over';
  if (isResult(error, ResultCode.removed)) return 'removed';
  return isResult(error, ResultCode.denied) ? 'missing' : undefined;
}

/** Whether the error is final, so that another request would also be rejected. */
export const endsMembership = (error: HttpErrorModel) => /over|removed/.test(membershipByError(error) ?? '');

/** Loads the member list of a room. Returns `undefined` if the response says nothing about the user. */
async function fetchMembership(meeting: Meeting, room = meeting.uuid): Promise<Membership | undefined> {
  const { selfMember, meetingSession, roomClient, signal } = meeting;
  const request = () => withTimeout(LIST_TIMEOUT_MS, signal, httpGetAllMemberData(room));
  const list = await withRetry(signal, RECONNECT_TIMEOUT_MS, request);
  if (!list || (!list.ok && isRetryable(list.error))) return undefined;
  if (!list.ok) {
    // The service may have another code for users who aren't members, but also for an overload. If the SFU still has the
    // user, it is an overload.
    const isInMediaRoom = roomClient.engine.connectionState.value === 'connected';
    return membershipByError(list.error) ?? (isInMediaRoom ? undefined : 'missing');
  }
  const membership = membershipIn(list.value.memlist ?? [], selfMember.memid);
  if (membership === 'waiting') meetingSession.listsWaitingUser = true;
  return membership;
}

/** Whether the service lists the user under their current member id, also if they wait. Without a response, it doesn't. */
export async function isListed({ uuid, selfMember, signal }: Meeting): Promise<boolean> {
  const request = () => withTimeout(REQUEST_TIMEOUT_MS, signal, httpGetAllMemberData(uuid));
  const list = await withRetry(signal, LIST_TIMEOUT_MS, request);
  return list?.ok === true && membershipIn(list.value.memlist ?? [], selfMember.memid) !== 'missing';
}

export function membershipIn(records: readonly MemberDataModel[], memid: string): Membership {
  const record = records.find((one) => one.memid === memid);
  if (!record) return 'missing';
  return record.mem_type === MemType.waiting ? 'waiting' : 'inside';
}

/** Whether the service describes this meeting or group as over. Without a response, it isn't. */
async function isOver({ signal }: Meeting, uuid: string | undefined): Promise<boolean> {
  const info = await withTimeout(REQUEST_TIMEOUT_MS, signal, httpGetMeetingInfo(uuid));
  if (!info.ok) return membershipByError(info.error) === 'over';
  return (info.value.status ?? MEETING_RUNNING) !== MEETING_RUNNING;
}

/**
 * Asks the service in which room the user is, beginning with the current one. Returns `undefined` if it doesn't say.
 * Later the answer may be another one, because lists can be out of date.
 */
export async function locateUser(meeting: Meeting, trigger?: Trigger): Promise<ListedPlace | undefined> {
  const { isMainMeeting, mainUuid } = meeting.groups;
  const here = trigger === 'room ended' ? 'over' : await fetchMembership(meeting);
  const isGone = here === 'missing' || (here === 'over' && !isMainMeeting.value);
  if (!isGone) return here;
  const main = isMainMeeting.value ? here : await fetchMembership(meeting, mainUuid);
  if (main === 'inside') return 'mainMeeting';
  if (main !== 'missing') return main;
  if (await isOver(meeting, mainUuid)) return 'over';
  const group = await locateInGroups(meeting);
  // a member of an ended group returns, although the main meeting doesn't list them, unless it has just rejected them
  const mayReturn = group === 'missing' && here === 'over' && trigger !== 'rejected';
  return mayReturn ? 'mainMeeting' : group;
}

/** The host may have moved the user to a group, and the push message was lost. */
async function locateInGroups({ uuid, groups, members, selfMember, signal }: Meeting) {
  const { isMainMeeting, getGroupMeetingAllMember } = groups;
  const everybody = await withRetry(signal, RECONNECT_TIMEOUT_MS, getGroupMeetingAllMember);
  if (!everybody || (!everybody.ok && isRetryable(everybody.error))) return undefined;
  const list = everybody.ok ? everybody.value : [];
  const self = list.find(({ memid }) => memid === selfMember.memid);
  if (!self || self.group_uuid === uuid) return 'missing';
  // Example: the host has deleted the group to which the user was moved
  if (!self.group_uuid) return isMainMeeting.value ? 'inside' : 'mainMeeting';
  // the list may be older than the latest push messages, so only the group is taken from it
  members.update([{ memid: self.memid, group_uuid: self.group_uuid }]);
  return 'group';
}

/** Where the service lists the user. `inside` is the current room, `waiting` the waiting room, `missing` none. */
type ListedPlace = keyof typeof NEEDED_CONFIRMATIONS;

/** Why the user may no longer be in the current room. */
type Trigger = 'moved' | 'user left' | 'rejected' | 'room ended' | 'media room closed';

/**
 * Asks the service where the user is, and moves them there once enough responses agree. Returns 'here' if they are in
 * the current room, 'gone' if they are leaving it, and `undefined` if the service doesn't say.
 */
export async function syncMembership(
  meeting: Meeting,
  trigger?: Trigger,
): Promise<'here' | 'gone' | undefined> {
  const { uuid, isInWaitingRoom } = meeting;
  const here = isInWaitingRoom ? 'waiting' : 'inside';
  let previous: string | undefined;
  // the trigger already suggests that the user isn't here, so it counts as the first confirmation
  let confirmations = trigger ? 1 : 0;
  for (;;) {
    const found = await locateUser(meeting, trigger);
    if (meeting.isLeaving) return 'gone';
    if (found === here) return 'here';
    if (found === 'missing' && meeting.roomClient.engine.hasLeftToRejoin) {
      meeting.rejoin();
      return 'gone';
    }
    // a list may not include new members yet, and the service may not list waiting users at all
    const mayBeUnlisted =
      meeting.isConnecting ||
      meeting.meetingSession.switcher.isJoiningAgain ||
      (isInWaitingRoom && mayWaitUnlisted(meeting));
    if (!found || (found === 'missing' && mayBeUnlisted)) return undefined;
    confirmations = previous && found !== previous ? 1 : confirmations + 1;
    previous = found;
    const isSure = confirmations >= NEEDED_CONFIRMATIONS[found];
    const reason = trigger ? ` after "${trigger}"` : '';
    log.warning(
      `expected to be ${here} in ${uuid}, the service says ${found}${reason}, ${isSure ? 'moving' : 'asking again'}`,
    );
    if (isSure) {
      moveTo(meeting, found, trigger);
      return 'gone';
    }
    if (!(await clock.sleep(RETRY_DELAY_MS, meeting.signal))) return 'gone';
  }
}

/**
 * Whether the user may still be waiting although the service doesn't list them. If it is unknown whether the service
 * lists waiting users, the client joins again after some time to find out.
 */
function mayWaitUnlisted({ joinedAt, meetingSession: { listsWaitingUser } }: Meeting): boolean {
  return listsWaitingUser === undefined ? clock.now() - joinedAt < JOIN_AGAIN_AFTER_MS : !listsWaitingUser;
}

/**
 * A room has ended, and the push message doesn't say which. It may be the meeting or only a group. The service may
 * describe it as running for some more seconds, so it is asked twice.
 */
export async function findEndedRoom(meeting: Meeting) {
  const { isMainMeeting, mainUuid } = meeting.groups;
  for (const delay of [0, END_RECHECK_DELAY_MS]) {
    if (!(await clock.sleep(delay, meeting.signal)) || !(await randomDelay(meeting))) return;
    const isMeetingOver = await isOver(meeting, mainUuid);
    const isGroupOver = !isMeetingOver && !isMainMeeting.value && (await isOver(meeting, meeting.uuid));
    if (meeting.isLeaving) return;
    if (isMeetingOver) return meeting.ended();
    if ((await syncMembership(meeting, isGroupOver ? 'room ended' : undefined)) === 'gone') return;
  }
}

function moveTo(meeting: Meeting, place: ListedPlace, trigger?: Trigger) {
  switch (place) {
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
      if (meeting.isInWaitingRoom) void meeting.meetingSession.switcher.joinAgain(meeting);
      else if (trigger) meeting.leaveMeeting(JOINED_ELSEWHERE);
      else meeting.connectionLost();
  }
}
