import { CreateMeetModel, JoinParam, Settings } from '../../api/records/meeting';
import { ChatDataModel, MemberDataModel } from '../../api/records/member';
import {
  all,
  integer,
  object,
  readable,
  readableOf,
  record,
  type TypeOf,
  text,
} from '../../api/records/record';
import { logger } from '../../core/log';

/** A push message. Those of a meeting are numbered, see `Sequence`. */
export const MessageDataModel = record({
  ...all(text, 'event', 'sid'),
  payload: object,
  ...all(integer, 'seq', 'mem_seq'),
  uuid: text,
});
export type MessageDataModel = TypeOf<typeof MessageDataModel>;

export const Payload = record({
  data: text,
  memlist: readableOf(MemberDataModel),
  chat_msgs: readableOf(ChatDataModel),
  settings: Settings,
  conf: CreateMeetModel,
  mem: MemberDataModel,
  join_param: JoinParam,
  ...all(text, 'callid', 'called'),
  fail_code: integer,
  ...all(text, 'fail_reason', 'action', 'draw_info', 'memid', 'uuid', 'name'),
  start_time: integer,
  ...all(text, 'recordid', 'invite_id', 'invite_memid'),
});
export type Payload = TypeOf<typeof Payload>;

export const memidsOf = ({ memlist = [] }: Payload) => memlist.map(({ memid = '' }) => memid);

const log = logger('push');

/** Parses messages. Invalid ones are logged and left out. */
export function readMessages(list: readonly unknown[]): MessageDataModel[] {
  return list.flatMap((json) => {
    const message = readable(MessageDataModel, json);
    if (!message) log.error(`invalid push message ${(json as { event?: unknown } | null)?.event}`);
    return message ? { ...message, uuid: message.uuid || undefined } : [];
  });
}

/** Parses a frame of the push channel, which is a list of messages. */
export function readFrame(frame: unknown): MessageDataModel[] {
  try {
    const list = JSON.parse(String(frame));
    if (Array.isArray(list)) return readMessages(list);
  } catch {}
  log.error(`invalid frame of ${String(frame).length} characters`);
  return [];
}
