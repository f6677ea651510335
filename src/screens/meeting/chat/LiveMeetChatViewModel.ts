import { signal } from '@preact/signals';
import { type ChatDataModel, LiveChatModel } from '../../../api/records/member';
import {
  all,
  readable,
  readableOf,
  required,
  sparseRecord,
  type TypeOf,
  text,
} from '../../../api/records/record';
import { parseReply } from '../../../api/reply';
import { sendLiveChatMessage } from '../../../api/webinar';
import { onAbort } from '../../../core/abortSignals';
import { readJson } from '../../../core/json';
import { userDefault } from '../../../core/UserDefault';
import { methodChannelManager } from '../../../host/MethodChannelManager';
import { Draft } from '../../../meeting/Draft';
import { Outbox } from '../../../meeting/Outbox';
import { showNotice } from '../../../ui/overlays/notice';

const OPEN = '1';

/** Who the person is, and where; what viewers may, and what was written so far. */
const LiveChat = sparseRecord({
  ...all(required(text), 'memid', 'meetingid', 'username'),
  ...all(text, 'chatScope', 'liveChatData'),
});

const asMessage = ({ content, frommemid, fromusername = '未知' }: LiveChatModel): ChatDataModel => ({
  sender: frommemid,
  sender_name: fromusername,
  content: { msg: content },
});

/** What the user was writing when the page closed, and in which webinar. */
let unsent: { draft: Draft; userid: string | undefined; meetingid: string | undefined } | undefined;

/** The chat of a webinar that the host application runs: it tells who the person is, and everything that is written. */
export class LiveMeetChatViewModel {
  readonly draft = new Draft();
  readonly messages = signal<readonly ChatDataModel[]>([]);
  /** Viewers may write. */
  readonly isOpen = signal(true);
  /** Unknown until the host has told. */
  readonly self = signal<TypeOf<typeof LiveChat>>();

  readonly #outbox: Outbox;

  constructor(abortSignal: AbortSignal) {
    this.#outbox = new Outbox(abortSignal);
    const { initLiveChat, liveChatData, changeChatScope } = this;
    methodChannelManager.handle({ initLiveChat, liveChatData, changeChatScope }, abortSignal);
    onAbort(abortSignal, () => {
      const meetingid = this.self.value?.meetingid;
      if (meetingid) unsent = { draft: this.draft, userid: userDefault.userid.value, meetingid };
    });
  }

  initLiveChat = (given: unknown) => {
    const chat = readable(LiveChat, given);
    if (!chat) return;
    this.self.value = chat;
    this.#restoreDraft(chat.meetingid);
    this.changeChatScope(chat.chatScope);
    const written = readable(readableOf(LiveChatModel), readJson(chat.liveChatData));
    this.messages.value = (written ?? []).map(asMessage);
  };

  #restoreDraft(meetingid: string | undefined) {
    const isSame = unsent?.meetingid === meetingid && unsent?.userid === userDefault.userid.value;
    if (isSame) this.draft.text.value ||= unsent?.draft.text.value ?? '';
    unsent = undefined;
  }

  liveChatData = (given: unknown) => {
    const told = readable(LiveChatModel, readJson(readable(text, given)));
    if (!told) return;
    const message = asMessage(told);
    this.#outbox.matchReceived(message);
    this.messages.value = [...this.messages.value, message];
  };

  changeChatScope = (scope: unknown) => {
    if (typeof scope === 'string') this.isOpen.value = scope === OPEN;
  };

  sendMessage = async (content: string): Promise<boolean> => {
    const { memid = '', meetingid = '', username = '' } = this.self.value ?? {};
    const chat = { tomeetingid: meetingid, frommemid: memid, fromusername: username, content };
    const error = await this.#outbox.send(asMessage(chat), async () => {
      const reply = await sendLiveChatMessage({ ...chat, isExpression: false });
      return reply.ok ? parseReply(reply.value, () => undefined) : reply;
    });
    if (error) void showNotice(['发送失败', error.msg].filter(Boolean).join(', '));
    return !error;
  };
}
