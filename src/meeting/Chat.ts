import { computed } from '@preact/signals';
import { isPassing } from '../api/failures';
import { httpSendChatMsg } from '../api/participants';
import { type ChatDataModel, type MemberDataModel, MemType } from '../api/records/member';
import { clock } from '../core/clock';
import { endsWith } from '../core/lifetime';
import type { Meeting } from './Meeting';
import type { ChatRoom } from './rules/chat';

type Receiver = Pick<MemberDataModel, 'memid' | 'mem_type' | 'username'>;
type Messages = readonly ChatDataModel[];

/** Who waits does not know the host, and writes to whoever it is. */
const HOST: Receiver = { memid: 'host', mem_type: 1, username: '' };

/** How long the push channel has to bring back what was sent: it may have been away just then. */
const ECHO = 3000;

/** An own message that has not come back. It may be shown all the same. */
interface Sent {
  message: ChatDataModel;
  isShown: boolean;
  back: AbortController;
}

/** What is written in a meeting, and between its host and those who wait. */
export class Chat {
  readonly meetingChatList = computed(() => this.meeting.memory.written.value);
  readonly waitingChatList = computed(() => this.meeting.stay.writtenAtTheDoor.value);

  readonly #awaited = new Set<Sent>();

  constructor(private readonly meeting: Meeting) {}

  get draft() {
    return this.meeting.stay.draft;
  }

  /** To whom alone the person writes, in each chat. */
  get chosen() {
    return this.meeting.stay.receivers;
  }

  /** To everybody in the room, or to one of them. The message comes back by the push channel. */
  sendChatMessage(text: string, room: ChatRoom, receiver?: Receiver) {
    return this.#send(text, room, receiver ?? { memid: '', mem_type: room, username: '' });
  }

  waitRoomToHostSendChatMessage(text: string) {
    return this.#send(text, MemType.waiting, HOST);
  }

  receive(messages: Messages) {
    for (const message of messages) if (!this.#isKnown(message)) this.#show(message);
  }

  /**
   * Takes note of an own message that comes back, and answers whether it is shown already. Of those with the same words
   * it is one that isn't, if there is one. The service may have put in who the host is.
   */
  #isKnown({ sender, content }: ChatDataModel): boolean {
    const same = [...this.#awaited].filter(
      ({ message }) => sender === message.sender && content?.msg === message.content?.msg,
    );
    const own = same.find(({ isShown }) => !isShown) ?? same[0];
    if (!own) return false;
    this.#awaited.delete(own);
    own.back.abort();
    return own.isShown;
  }

  #show(message: ChatDataModel) {
    const { memory, stay, events } = this.meeting;
    const written = message.msg_to_type === MemType.waiting ? stay.writtenAtTheDoor : memory.written;
    written.value = [...written.value, message];
    events.emit('ReceiveChat', message);
  }

  async #send(text: string, room: ChatRoom, receiver: Receiver): Promise<boolean> {
    const { uuid, selfMember } = this.meeting;
    const message = {
      msg_to_type: room,
      sender: selfMember.memid,
      sender_type: selfMember.mem_type,
      receiver: receiver.memid,
      receiver_type: receiver.mem_type,
      msg_type: 1,
      sender_name: selfMember.username,
      receiver_name: receiver.username,
      content: { msg: text },
    };
    const own = { message, isShown: false, back: new AbortController() };
    this.#awaited.add(own);
    const outcome = await httpSendChatMsg({ uuid, message });
    const waiting = endsWith(this.meeting.signal, own.back.signal);
    if (outcome.ok) {
      const show = () => {
        own.isShown = true;
        this.#show(message);
      };
      clock.after(ECHO, show, waiting);
      return true;
    }
    // perhaps only the answer was lost
    if (isPassing(outcome.error)) await clock.sleep(ECHO, waiting);
    const isBack = !this.#awaited.delete(own);
    if (!isBack) this.meeting.tell(outcome.error.msg, 'fail');
    return isBack;
  }
}
