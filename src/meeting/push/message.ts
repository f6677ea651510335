import { CreateMeetModel, JoinParam, Settings } from '../../api/records/meeting';
import { ChatDataModel, MemberDataModel } from '../../api/records/member';
import {
  fieldsOf,
  integer,
  listOf,
  object,
  record,
  string,
  type TypeOf,
  tryRead,
} from '../../api/records/record';
import { logger } from '../../core/log';

/** A push message. Those of a meeting are numbered, see `Sequence`. */
export const MessageDataModel = record({
  ...fieldsOf(string, 'event', 'sid'),
  payload: object,
  ...fieldsOf(integer, 'seq', 'mem_seq'),
  uuid: string,
});
export type MessageDataModel = TypeOf<typeof MessageDataModel>;

export const Payload = record({
  data: string,
  memlist: listOf(MemberDataModel),
  chat_msgs: listOf(ChatDataModel),
  settings: Settings,
  conf: CreateMeetModel,
  mem: MemberDataModel,
  join_param: JoinParam,
  ...fieldsOf(string, 'callid', 'called'),
  fail_code: integer,
  ...fieldsOf(string, 'fail_reason', 'action', 'draw_info', 'memid', 'uuid', 'name'),
  start_time: integer,
  ...fieldsOf(string, 'recordid', 'invite_id', 'invite_memid'),
});
export type Payload = TypeOf<typeof Payload>;

export const memidsOf = ({ memlist = [] }: Payload) => memlist.map(({ memid = '' }) => memid);

const log = logger('push');

/** Parses messages. Invalid ones are logged and left out. */
export function readMessages(list: readonly unknown[]): MessageDataModel[] {
  return list.flatMap((json) => {
    const message = tryRead(MessageDataModel, json);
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
