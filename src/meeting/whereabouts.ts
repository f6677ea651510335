import { type HttpErrorModel, isTemporary } from '../api/failures';
import { httpGetAllMemberData } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { type MemberDataModel, MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { LONGEST_ABSENCE } from '../media/waiting';
import { PROOFS } from './belief';
import type { Meeting } from './Meeting';
import { LONGEST_LIST, PAUSE, patiently, within } from './patiently';

/*
 * The one place that decides whether somebody stays in a meeting. Requests, pushes and the SFU only give reason to ask
 * where the service has them.
 */

const log = logger('Whereabouts');

export const JOINED_ELSEWHERE = '您已在别处入会或被移出会议';

/** Where the service has the person at this device, as one room of the meeting tells. */
export type Place = 'inside' | 'waiting' | 'missing' | 'removed' | 'over';

/** What a refusal says of that; most say nothing. */
export function placeByRefusal(error: HttpErrorModel): 'missing' | 'removed' | 'over' | undefined {
  if (isResult(error, ResultCode.noSuchMeeting)) return 'over';
  if (isResult(error, ResultCode.removed)) return 'removed';
  return isResult(error, ResultCode.denied) ? 'missing' : undefined;
}

/** Nobody needs to ask again. */
export const isOut = (error: HttpErrorModel) => /over|removed/.test(placeByRefusal(error) ?? '');

/** Asks about one room until there is an answer; nothing if that tells nothing. */
async function askPlace(meeting: Meeting, room = meeting.uuid): Promise<Place | undefined> {
  const { selfMember, waitingRoom, isAtTheDoor, signal } = meeting;
  const ask = () => within(LONGEST_LIST, signal, httpGetAllMemberData(room));
  const list = await patiently(signal, LONGEST_ABSENCE, ask);
  if (!list?.ok) return list && placeByRefusal(list.error);
  const place = placeIn(list.value.memlist ?? [], selfMember.memid);
  if (isAtTheDoor && place === 'waiting') waitingRoom.add([{ memid: selfMember.memid }]);
  return place;
}

/** Where a list has somebody. */
export function placeIn(records: readonly MemberDataModel[], memid: string): Place {
  const record = records.find((one) => one.memid === memid);
  if (!record) return 'missing';
  return record.mem_type === MemType.waiting ? 'waiting' : 'inside';
}

/** Where they are if they are not here. Whoever is gone from one room may be in another, or at the door of the meeting. */
async function find(meeting: Meeting, sign?: Sign): Promise<keyof typeof PROOFS | undefined> {
  const { isMainMeeting, mainUuid } = meeting.groups;
  const here = sign === 'room ended' ? 'over' : await askPlace(meeting);
  const isGone = here === 'missing' || (here === 'over' && !isMainMeeting.value);
  if (!isGone) return here;
  const main = isMainMeeting.value ? here : await askPlace(meeting, mainUuid);
  if (main === 'inside') return 'mainMeeting';
  if (main !== 'missing') return main;
  const group = await findInGroups(meeting);
  // who sits in a group that has ended returns, also where the meeting doesn't list them, but not where it refuses them
  const mayReturn = group === 'missing' && here === 'over' && sign !== 'refused';
  return mayReturn ? 'mainMeeting' : group;
}

/** They may have been moved to a group without a word that was heard, even before they knew of any. */
async function findInGroups({ uuid, groups, members, selfMember, signal }: Meeting) {
  const everybody = await patiently(signal, LONGEST_ABSENCE, groups.getGroupMeetingAllMember);
  if (!everybody || (!everybody.ok && isTemporary(everybody.error))) return undefined;
  const list = everybody.ok ? everybody.value : [];
  const self = list.find(({ memid }) => memid === selfMember.memid);
  if (!self?.group_uuid || self.group_uuid === uuid) return 'missing';
  // the rest of an old list would undo the latest news
  members.update([{ memid: self.memid, group_uuid: self.group_uuid }]);
  return 'group';
}

/** What has told that the person is here no more. */
type Sign = 'moved' | 'refused' | 'room ended' | 'media room closed';

/**
 * Brings the person to where the service has them, once that is sure. Answers whether they are `here` or `gone` from here;
 * nothing as long as nobody knows better than that they are here.
 */
export async function bringToPlace(meeting: Meeting, sign?: Sign): Promise<'here' | 'gone' | undefined> {
  const { uuid, waitingRoom, selfMember, isAtTheDoor } = meeting;
  const here = isAtTheDoor ? 'waiting' : 'inside';
  let before: string | undefined;
  // a sign counts as an answer
  let answers = sign ? 1 : 0;
  for (;;) {
    const found = await find(meeting, sign);
    if (meeting.hasLeft) return 'gone';
    if (found === here) return 'here';
    if (found === 'missing' && meeting.roomClient.engine.hasSteppedOut && sign !== 'refused') {
      meeting.comeAnew();
      return 'gone';
    }
    // on the way in a list may not have them yet, and those who wait may be told nothing at all
    const isListed = waitingRoom.waitingMembers.value.some(({ memid }) => memid === selfMember.memid);
    const isUnproven = found === 'missing' && (meeting.isComing || (isAtTheDoor && !isListed));
    if (!found || isUnproven) return undefined;
    answers = before && found !== before ? 1 : answers + 1;
    before = found;
    const isSure = answers >= PROOFS[found];
    log.warning(`${uuid}: not ${here} but ${found}${sign ? `, ${sign}` : ''}${isSure ? ', sure' : ''}`);
    if (isSure) {
      go(meeting, found, sign);
      return 'gone';
    }
    if (!(await clock.sleep(PAUSE, meeting.signal))) return 'gone';
  }
}

function go(meeting: Meeting, place: keyof typeof PROOFS, sign?: Sign) {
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
