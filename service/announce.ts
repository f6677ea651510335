import { randomUUID } from 'node:crypto';
import { type ChatDataModel, MemType } from '../src/api/records/member';
import type { MeetingServer } from './MeetingServer';
import { withoutEmptyFields } from './records';
import { isBot } from './rooms';
import type { Meeting, Member, PushMessage } from './Store';
import type { Variant } from './variants';

/** How many push messages a meeting keeps. A client that missed more has to load the whole state. */
const MAX_LOGGED_MESSAGES = 200;

export const membersInside = (meeting: Meeting) =>
  [...meeting.members.values()].filter(({ mem_type }) => mem_type === MemType.meeting);

/** Messages without a sequence number that name their room in `uuid` even with the variant `emptyUuid`. */
const ROOM_EVENTS = [
  'conf.whiteboard_change',
  'conf.chat_msg',
  'request.host_join_group',
  'conf.group_broadcast',
];

type Rewrite = (message: PushMessage, meeting: Meeting) => Partial<PushMessage> | false;
/** The fields of a push message that each variant replaces. */
const rewrites: Partial<Record<Variant, Rewrite>> = {
  emptyUuid: ({ event, seq, mem_seq }) => !seq && !mem_seq && !ROOM_EVENTS.includes(event) && { uuid: '' },
  sharedSid: () => ({ sid: 'push' }),
  allSettings: ({ event }, { settings }) =>
    event === 'conf.setting_changed' && { payload: { settings: { ...settings } } },
  changedChatText({ event, payload }) {
    if (event !== 'conf.chat_msg') return false;
    const { chat_msgs } = payload as { chat_msgs: ChatDataModel[] };
    const changed = chat_msgs.map((one) => ({ ...one, content: { msg: `${one.content?.msg} ` } }));
    return { payload: { chat_msgs: changed } };
  },
  sparseRecords: ({ event, payload }) =>
    /joined|join_(meeting|waiting_room)$/.test(event) && { payload: withoutEmptyFields(payload) },
};

function createMessage(
  server: MeetingServer,
  meeting: Meeting,
  event: string,
  payload: object,
  number: object = {},
) {
  const message: PushMessage = { event, sid: randomUUID(), payload, ...number, uuid: meeting.uuid };
  for (const variant of server.variants) Object.assign(message, rewrites[variant]?.(message, meeting));
  return message;
}

function send(server: MeetingServer, meeting: Meeting, members: Member[], message: PushMessage) {
  const sessions = members
    .filter((member) => !isBot(member))
    .flatMap(({ memid }) => server.store.presence.get(memid) ?? [])
    .flatMap(({ isSuspended, session }) => (isSuspended ? [] : session));
  server.push.send(sessions, message);
  server.bots.receive(meeting, members, message);
}

function broadcast(
  server: MeetingServer,
  meeting: Meeting,
  message: PushMessage,
  members = membersInside(meeting),
) {
  meeting.log.push(message);
  if (meeting.log.length > 2 * MAX_LOGGED_MESSAGES) meeting.log.splice(0, MAX_LOGGED_MESSAGES);
  send(server, meeting, members, message);
}

/** Pushes a change of the meeting to all its members, with the next `seq`. */
export const broadcastMeetingEvent = (
  server: MeetingServer,
  meeting: Meeting,
  event: string,
  payload: object = {},
) => broadcast(server, meeting, createMessage(server, meeting, event, payload, { seq: ++meeting.conf_seq }));

/** Pushes a change of some members to all members, or to `receivers`, with the next `mem_seq`. */
export const broadcastMemberEvent = (
  server: MeetingServer,
  meeting: Meeting,
  event: string,
  payload: object = {},
  receivers?: Member[],
) => {
  const message = createMessage(server, meeting, event, payload, { mem_seq: ++meeting.mem_seq });
  broadcast(server, meeting, message, receivers);
};

/**
 * Pushes a message to some members. It has no sequence number and isn't logged, so a client that misses it can't fetch it
 * later.
 */
export const notify = (
  server: MeetingServer,
  meeting: Meeting,
  members: Iterable<Member>,
  event: string,
  payload: object = {},
) => send(server, meeting, [...members], createMessage(server, meeting, event, payload));
