import { MeetChatSetType } from '../../../api/records/meeting';

/** To whom attendees may write. */
export const CHAT_SCOPES = [
  { type: MeetChatSetType.none, title: '禁止所有人聊天', note: '全体参会人无法发送消息' },
  {
    type: MeetChatSetType.hostOrSpeaker,
    title: '仅对主持/讲人聊天',
    note: '全体参会人仅可以发送私密消息给主持人',
  },
  { type: MeetChatSetType.allMember, title: '允许所有人公屏聊天', note: '全体参会人可以发送公共消息' },
  {
    type: MeetChatSetType.allPrivateChat,
    title: '允许所有人公屏和私人聊天',
    note: '全体参会人可以发送公共消息和私密消息',
  },
];

export const LIVE_SCOPES = CHAT_SCOPES.filter(
  ({ type }) => type === MeetChatSetType.none || type === MeetChatSetType.allMember,
);
