import * as v from 'valibot';
import { MeetChatSetType } from '../../src/api/records/meeting';
import { type ChatDataModel, MemType, Role } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { presentIn, tell } from '../announce';
import { optionalText, text } from '../input';
import { Refusal } from '../Refusal';
import { type MemberCall, memberRoute, Rank } from '../rights';
import type { Meeting, Member } from '../World';

const isManager = ({ role, mem_type }: Member) => role !== Role.attendee && mem_type === MemType.meeting;

function checkMayWrite({ settings }: Meeting, me: Member, receiver: Member | undefined) {
  const privilege = settings.chat_priviledge_type ?? MeetChatSetType.allPrivateChat;
  if (isManager(me) || privilege === MeetChatSetType.allPrivateChat) return;
  if (privilege === MeetChatSetType.none) throw new Refusal(303040, '聊天功能已被禁用');
  if (privilege === MeetChatSetType.hostOrSpeaker && !(receiver && isManager(receiver))) {
    throw new Refusal(303041, '当前仅允许对主持人和主讲人聊天');
  }
  if (privilege === MeetChatSetType.allMember && receiver) throw new Refusal(303042, '当前不允许私人聊天');
}

/** Who reads a message: in the meeting everybody or one, and over the waiting room's door its hosts as well. */
function readers(
  { meeting, me }: MemberCall<unknown>,
  type: MemType,
  receiver: Member | undefined,
): Member[] {
  const everybody = [...meeting.members.values()];
  if (type === MemType.meeting) return receiver ? [receiver] : presentIn(meeting);
  if (me.mem_type === MemType.waiting) return everybody.filter(isManager);
  return receiver ? [receiver] : everybody.filter(({ mem_type }) => mem_type === MemType.waiting);
}

/** A message as everybody gets it; without a receiver it is for all. */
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
  memberRoute(
    'POST /cc/v1/conferences/:uuid/chat',
    Rank.waiting,
    {
      msg_to_type: v.enum(MemType),
      receiver: optionalText,
      content: v.object({ msg: v.pipe(text, v.minLength(1), v.maxLength(5000)) }),
    },
    (call) => {
      const { site, meeting, me, input } = call;
      const { msg_to_type, content } = input;
      const toHost = me.mem_type === MemType.waiting;
      const receiver = toHost ? undefined : meeting.members.get(input.receiver);
      if (input.receiver && !receiver && !toHost)
        throw new Refusal(ResultCode.noSuchMember, '该成员不在会议中');
      if (msg_to_type === MemType.waiting && !toHost && !isManager(me)) {
        throw new Refusal(ResultCode.denied, '只有主持人可以与等待室聊天');
      }
      if (toHost && msg_to_type !== MemType.waiting) throw new Refusal(ResultCode.denied, '请等待主持人准入');
      if (!toHost) checkMayWrite(meeting, me, receiver);
      const message = messageFrom(me, content, {
        msg_to_type,
        receiver: toHost ? 'host' : input.receiver,
        receiver_name: receiver?.username ?? '',
        receiver_type: receiver?.mem_type ?? (toHost ? MemType.meeting : msg_to_type),
      });
      const people = new Set([...readers(call, msg_to_type, receiver), me]);
      tell(site, meeting, people, 'conf.chat_msg', { chat_msgs: [message] });
    },
  ),
];
