import { randomUUID } from 'node:crypto';
import { type ChatDataModel, MemType } from '../src/api/records/member';
import type { MeetingServer } from './MeetingServer';
import { isGuest } from './rooms';
import type { Meeting, Member, PushMessage } from './Store';
import type { Variant } from './variants';

/** How many numbered messages a meeting keeps; who missed more loads everything anew. */
const kept = 200;

export const presentIn = (meeting: Meeting) =>
  [...meeting.members.values()].filter(({ mem_type }) => mem_type === MemType.meeting);

/** Without a number, and meant for whoever is in that room alone. */
const ofRoom = ['conf.whiteboard_change', 'conf.chat_msg', 'request.host_join_group', 'conf.group_broadcast'];

type Rewrite = (message: PushMessage, meeting: Meeting) => Partial<PushMessage> | false;
/** What a push has in place of the same fields. */
const rewrites: Partial<Record<Variant, Rewrite>> = {
  emptyUuid: ({ event, seq, mem_seq }) => !seq && !mem_seq && !ofRoom.includes(event) && { uuid: '' },
  wholeSettings: ({ event }, { settings }) =>
    event === 'conf.setting_changed' && { payload: { settings: { ...settings } } },
  changedWords({ event, payload }) {
    if (event !== 'conf.chat_msg') return false;
    const { chat_msgs } = payload as { chat_msgs: ChatDataModel[] };
    const changed = chat_msgs.map((one) => ({ ...one, content: { msg: `${one.content?.msg} ` } }));
    return { payload: { chat_msgs: changed } };
  },
};

function write(server: MeetingServer, meeting: Meeting, event: string, payload: object, number: object = {}) {
  const message: PushMessage = { event, sid: randomUUID(), payload, ...number, uuid: meeting.uuid };
  for (const variant of server.variants) Object.assign(message, rewrites[variant]?.(message, meeting));
  return message;
}

function send(server: MeetingServer, meeting: Meeting, members: Member[], message: PushMessage) {
  const sessions = members
    .filter((member) => !isGuest(member))
    .flatMap(({ memid }) => server.store.presence.get(memid) ?? [])
    .flatMap(({ isSuspended, session }) => (isSuspended ? [] : session));
  server.push.send(sessions, message);
  server.guests.hear(meeting, members, message);
}

function broadcast(server: MeetingServer, meeting: Meeting, message: PushMessage) {
  meeting.log.push(message);
  if (meeting.log.length > 2 * kept) meeting.log.splice(0, kept);
  send(server, meeting, presentIn(meeting), message);
}

/** Something about the meeting changed: everybody in it gets the next message of its numbered row. */
export const broadcastMeetingEvent = (
  server: MeetingServer,
  meeting: Meeting,
  event: string,
  payload: object = {},
) => broadcast(server, meeting, write(server, meeting, event, payload, { seq: ++meeting.conf_seq }));

/** Something about its members changed: the same, on the members' own row of numbers. */
export const broadcastMemberEvent = (
  server: MeetingServer,
  meeting: Meeting,
  event: string,
  payload: object = {},
) => broadcast(server, meeting, write(server, meeting, event, payload, { mem_seq: ++meeting.mem_seq }));

/** A word to some people only, without a number. */
export const notify = (
  server: MeetingServer,
  meeting: Meeting,
  members: Iterable<Member>,
  event: string,
  payload: object = {},
) => send(server, meeting, [...members], write(server, meeting, event, payload));
