import * as v from 'valibot';
import { type ChatDataModel, MemType } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { notify } from '../announce';
import { type InputOf, optionalText, text } from '../input';
import { Refusal } from '../Refusal';
import { chatRefusal, type MemberRequest, memberRoute, Rank } from '../rights';
import { findPlace, hostOf, mainMeetingOf } from '../rooms';
import type { Member } from '../Store';

const messageFields = {
  msg_to_type: v.picklist([MemType.meeting, MemType.waiting]),
  receiver: optionalText,
  content: v.object({ msg: v.pipe(text, v.minLength(1)) }),
};
const MAX_LENGTH = 50_000;

/** Returns who receives a message: the host, all members of the meeting or of the waiting room, or one of them. */
function receivers({ server: { store }, meeting, me, input }: MemberRequest<InputOf<typeof messageFields>>) {
  const main = mainMeetingOf(store, meeting);
  if (me.mem_type === MemType.waiting) {
    const host = hostOf(store, main);
    return { room: host ? findPlace(store, host.memid)!.room : main, members: host ? [host] : [] };
  }
  const room = input.msg_to_type === MemType.waiting ? main : meeting;
  const members = [...room.members.values()]
    .filter(({ mem_type }) => mem_type === input.msg_to_type)
    .filter(({ memid }) => !input.receiver || memid === input.receiver);
  return { room, members };
}

/** Creates the record of a chat message. Without a receiver it is for all. */
export const messageFrom = (
  sender: Member,
  content: { msg: string },
  more: ChatDataModel = {},
): ChatDataModel => ({
  msg_to_type: MemType.meeting,
  sender: sender.memid,
  sender_name: sender.username,
  sender_type: sender.mem_type,
  receiver: '',
  receiver_name: '',
  receiver_type: MemType.meeting,
  msg_type: 1,
  content,
  ...more,
});

export const chatRoutes = [
  memberRoute('POST /cc/v1/conferences/:uuid/chat', Rank.waiting, messageFields, (request) => {
    const { server, meeting, me, input } = request;
    const { msg_to_type, receiver, content } = input;
    if (content.msg.length > MAX_LENGTH) throw new Refusal(ResultCode.badParameters, '消息过长');
    const currentRoom = findPlace(server.store, me.memid)!.room;
    const { room, members } = receivers(request);
    const singleReceiver = receiver ? members[0] : undefined;
    const refusal = chatRefusal(currentRoom.settings, me, { msg_to_type, receiver: singleReceiver });
    if (refusal) throw new Refusal(ResultCode.denied, refusal);
    if (currentRoom !== meeting) throw new Refusal(ResultCode.denied, '您在另一个讨论组中');
    if (!members.length) throw new Refusal(ResultCode.noSuchMember, '对方不在会议中');

    const chat_msgs = [
      messageFrom(me, content, {
        msg_to_type,
        receiver,
        receiver_name: me.mem_type === MemType.waiting ? '' : (singleReceiver?.username ?? ''),
        receiver_type: singleReceiver?.mem_type ?? msg_to_type,
      }),
    ];
    notify(server, room, new Set([...(room === currentRoom ? [me] : []), ...members]), 'conf.chat_msg', {
      chat_msgs,
    });
    if (room !== currentRoom) notify(server, currentRoom, [me], 'conf.chat_msg', { chat_msgs });
  }),
];
