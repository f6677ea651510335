import { signal } from '@preact/signals';
import { type ChatDataModel, LiveChatModel } from '../../../api/records/member';
import {
  fieldsOf,
  listOf,
  required,
  sparseRecord,
  string,
  type TypeOf,
  tryRead,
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

const SCOPE_OPEN = '1';

/** The argument of "initLiveChat": the user, the webinar, whether viewers may write, and the messages so far. */
const LiveChat = sparseRecord({
  ...fieldsOf(required(string), 'memid', 'meetingid', 'username'),
  ...fieldsOf(string, 'chatScope', 'liveChatData'),
});

const asMessage = ({ content, frommemid, fromusername = '未知' }: LiveChatModel): ChatDataModel => ({
  sender: frommemid,
  sender_name: fromusername,
  content: { msg: content },
});

/** What the user was writing when the page closed, and in which webinar. */
let unsent: { draft: Draft; userid: string | undefined; meetingid: string | undefined } | undefined;

/** The chat of a webinar that the host app runs. The host app tells it who the user is, and delivers all messages. */
export class LiveMeetChatViewModel {
  readonly draft = new Draft();
  readonly messages = signal<readonly ChatDataModel[]>([]);
  /** Whether viewers may write. */
  readonly isOpen = signal(true);
  /** The user and the webinar, once the host app has sent them. */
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
    const chat = tryRead(LiveChat, given);
    if (!chat) return;
    this.self.value = chat;
    this.#restoreDraft(chat.meetingid);
    this.changeChatScope(chat.chatScope);
    const earlier = tryRead(listOf(LiveChatModel), readJson(chat.liveChatData));
    this.messages.value = (earlier ?? []).map(asMessage);
  };

  #restoreDraft(meetingid: string | undefined) {
    const isSame = unsent?.meetingid === meetingid && unsent?.userid === userDefault.userid.value;
    if (isSame) this.draft.text.value ||= unsent?.draft.text.value ?? '';
    unsent = undefined;
  }

  liveChatData = (given: unknown) => {
    const received = tryRead(LiveChatModel, readJson(tryRead(string, given)));
    if (!received) return;
    const message = asMessage(received);
    this.#outbox.matchReceived(message);
    this.messages.value = [...this.messages.value, message];
  };

  isOwn = ({ sender }: ChatDataModel) => sender !== undefined && sender === this.self.value?.memid;

  changeChatScope = (scope: unknown) => {
    if (typeof scope === 'string') this.isOpen.value = scope === SCOPE_OPEN;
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
