import { randomUUID } from 'node:crypto';
import { MemType } from '../src/api/records/member';
import { isGuest } from './rooms';
import type { Site } from './Site';
import type { Meeting, Member, PushMessage } from './World';

/** How many numbered messages a meeting keeps; who missed more loads everything anew. */
const kept = 200;

export const presentIn = (meeting: Meeting) =>
  [...meeting.members.values()].filter(({ mem_type }) => mem_type === MemType.meeting);

function send(site: Site, meeting: Meeting, members: Member[], message: PushMessage) {
  const sessions = members
    .filter((member) => !isGuest(member))
    .flatMap(({ memid }) => site.world.presence.get(memid)?.session ?? []);
  site.push.send(sessions, message);
  site.guests.hear(meeting, members, message);
}

function tellAll(site: Site, meeting: Meeting, message: PushMessage) {
  meeting.log.push(message);
  if (meeting.log.length > 2 * kept) meeting.log.splice(0, kept);
  send(site, meeting, presentIn(meeting), message);
}

/** Something about the meeting changed: everybody in it gets the next message of its numbered row. */
export const tellMeeting = (site: Site, meeting: Meeting, event: string, payload: object = {}) =>
  tellAll(site, meeting, { event, sid: randomUUID(), payload, seq: ++meeting.conf_seq, uuid: meeting.uuid });

/** Something about its members changed: the same, on the members' own row of numbers. */
export const tellMembers = (site: Site, meeting: Meeting, event: string, payload: object = {}) =>
  tellAll(site, meeting, {
    event,
    sid: randomUUID(),
    payload,
    mem_seq: ++meeting.mem_seq,
    uuid: meeting.uuid,
  });

/** A word to some people only, without a number. */
export const tell = (
  site: Site,
  meeting: Meeting,
  members: Iterable<Member>,
  event: string,
  payload: object = {},
) => send(site, meeting, [...members], { event, sid: randomUUID(), payload, uuid: meeting.uuid });
