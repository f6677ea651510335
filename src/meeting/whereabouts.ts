import { type HttpErrorModel, isTemporary } from '../api/failures';
import { httpGetAllMemberData } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { type MemberDataModel, MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import type { Meeting } from './Meeting';
import { LONGEST_LIST, PAUSE, patiently, within } from './patiently';

/*
 * The one place that decides whether somebody stays in a meeting. Requests, pushes and the SFU only give reason to ask
 * where the service has them.
 */

const log = logger('Whereabouts');

/** How long to go on asking. */
const PATIENCE = 30_000;

export const JOINED_ELSEWHERE = '您已在别处入会或被移出会议';

/** Where the service has the person at this device, as one room of the meeting tells. */
export type Place = 'inside' | 'waiting' | 'missing' | 'removed' | 'over';
/** The same for all rooms of the meeting. */
type Whereabouts = Place | 'mainMeeting' | 'group';

/** What a refusal says of that; most say nothing. */
export function placeByRefusal(error: HttpErrorModel): Place | undefined {
  if (isResult(error, ResultCode.noSuchMeeting)) return 'over';
  if (isResult(error, ResultCode.removed)) return 'removed';
  return isResult(error, ResultCode.denied) ? 'missing' : undefined;
}

/** Nobody needs to ask again. */
export const isOut = (error: HttpErrorModel) => /over|removed/.test(placeByRefusal(error) ?? '');

/** Asks about one room until there is an answer; nothing if that tells nothing. */
export async function askPlace(meeting: Meeting, room = meeting.uuid): Promise<Place | undefined> {
  const { selfMember, waitingRoom, isAtTheDoor, signal } = meeting;
  const end = clock.elapsed() + PATIENCE;
  do {
    const list = await within(LONGEST_LIST, signal, httpGetAllMemberData(room));
    if (!list.ok && isTemporary(list.error)) continue;
    if (!list.ok) return placeByRefusal(list.error);
    const { memlist = [] } = list.value;
    const place = placeIn(memlist, selfMember.memid);
    if (isAtTheDoor && place === 'waiting') waitingRoom.add([{ memid: selfMember.memid }]);
    return place;
  } while (clock.elapsed() < end && (await clock.sleep(PAUSE, signal)));
  return undefined;
}

/** Where a list has somebody. */
export function placeIn(records: readonly MemberDataModel[], memid: string): Place {
  const record = records.find((one) => one.memid === memid);
  if (!record) return 'missing';
  return record.mem_type === MemType.waiting ? 'waiting' : 'inside';
}

/**
 * Whoever is gone from one room may be in another, or at the door of the main meeting. A group may also end before the
 * meeting does: then they return.
 */
async function find(meeting: Meeting, isOver: boolean): Promise<Whereabouts | undefined> {
  const { isMainMeeting, mainUuid } = meeting.groups;
  const place = isOver ? 'over' : await askPlace(meeting);
  const isGone = place === 'missing' || (place === 'over' && !isMainMeeting.value);
  if (!isGone) return place;
  const main = isMainMeeting.value ? place : await askPlace(meeting, mainUuid);
  if (main === 'inside') return 'mainMeeting';
  if (main !== 'missing') return main;
  return (await findInGroups(meeting)) ?? (place === 'over' ? 'mainMeeting' : main);
}

/** They may have been moved to a group without a word that was heard, even before they knew of any. */
async function findInGroups({ uuid, groups, members, selfMember, signal }: Meeting) {
  const everybody = await patiently(signal, PATIENCE, groups.getGroupMeetingAllMember);
  const list = everybody?.ok ? everybody.value : [];
  const self = list.find(({ memid }) => memid === selfMember.memid);
  if (!self?.group_uuid || self.group_uuid === uuid) return undefined;
  members.update([self]);
  return 'group';
}

/** What has told that the person is here no more. */
type Sign = 'moved' | 'refused' | 'room ended' | 'media room closed';

/**
 * How many answers in a row have to say so, as one may be old, or lack the person. Where nothing stands here two have to,
 * or one if there was a sign before.
 */
const PROOFS: Partial<Record<Whereabouts, number>> = { over: 1, removed: 1, group: 2, missing: 3 };

/** Where the service has the person, once that is sure; nothing as long as nobody knows better than that they are here. */
async function locate(meeting: Meeting, sign?: Sign): Promise<Whereabouts | undefined> {
  const { uuid, waitingRoom, selfMember } = meeting;
  const here = hereOf(meeting);
  let before: Whereabouts | undefined;
  let times = 1;
  for (;;) {
    const found = await find(meeting, sign === 'room ended');
    if (meeting.hasLeft || !found || found === here) return found;
    // on the way in a list may not have them yet, and those who wait may be told nothing at all
    const isListed = waitingRoom.waitingMembers.value.some(({ memid }) => memid === selfMember.memid);
    if (found === 'missing' && (meeting.isComing || (meeting.isAtTheDoor && !isListed))) return undefined;
    times = found === before ? times + 1 : 1;
    const isSure = times === (PROOFS[found] ?? (sign ? 1 : 2));
    log.warning(`${uuid}: not ${here} but ${found}${sign ? `, ${sign}` : ''}${isSure ? ', sure' : ''}`);
    if (isSure) return found;
    before = found;
    if (!(await clock.sleep(PAUSE, meeting.signal))) return undefined;
  }
}

const hereOf = ({ isAtTheDoor }: Meeting): Place => (isAtTheDoor ? 'waiting' : 'inside');

/** Brings the person to where the service has them. Answers whether they stay here: also as long as nobody knows better. */
export async function bringToPlace(meeting: Meeting, sign?: Sign): Promise<boolean> {
  const place = await locate(meeting, sign);
  if (meeting.hasLeft) return false;
  if (!place || place === hereOf(meeting)) return true;
  go(meeting, place, sign);
  return false;
}

/** The media room was lost, or lets nobody in. Whom the service still has there comes in once more, if they `may`. */
export async function comeBack(meeting: Meeting, sign: Sign, giveUp: () => void, may = true) {
  const place = await locate(meeting, sign);
  if (meeting.hasLeft) return;
  if (place === 'inside' && may) meeting.comeAnew();
  else if (!place || place === 'inside') giveUp();
  else go(meeting, place, sign);
}

function go(meeting: Meeting, place: Whereabouts, sign?: Sign) {
  switch (place) {
    case 'inside':
      return meeting.hostRequireJoinMeeting(meeting.replyAt(JoinType.join));
    case 'mainMeeting':
      return void meeting.backMainMeeting();
    case 'group':
      return void meeting.joinMeetingGroupDiscussion({ uuid: meeting.selfMember.group_uuid });
    case 'waiting':
      return meeting.goToTheDoor();
    case 'removed':
      return meeting.hostKickOutMeeting();
    case 'over':
      return meeting.ended();
    case 'missing':
      if (meeting.isAtTheDoor) meeting.leaveMeeting('您已不在等待室中');
      else if (sign) meeting.leaveMeeting(JOINED_ELSEWHERE);
      else meeting.lost();
  }
}
