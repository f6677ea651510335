import { computed } from '@preact/signals';
import { httpSendChatMsg } from '../api/participants';
import { type ChatDataModel, type MemberDataModel, MemType } from '../api/records/member';
import type { Meeting } from './Meeting';
import type { Member } from './Member';
import type { ChatRoom } from './rules/chat';

type Receiver = Pick<MemberDataModel, 'memid' | 'mem_type' | 'username'>;
type Messages = readonly ChatDataModel[];

/** Waiting members don't know who the host is, so they write to this id. */
const HOST: Receiver = { memid: 'host', mem_type: 1, username: '' };

/** The chat of the meeting, and the one between the host and the waiting members. */
export class Chat {
  readonly meetingChatList = computed(() => this.meeting.roomState.messages.value);
  readonly waitingChatList = computed(() => this.meeting.meetingSession.waitingRoomMessages.value);

  /** The receiver of private messages in each chat. */
  readonly selectedReceivers = computed(() => ({
    [MemType.meeting]: this.meeting.roomState.chatReceiver.value,
    [MemType.waiting]: this.meeting.meetingSession.waitingRoomReceiver.value,
  }));

  constructor(private readonly meeting: Meeting) {}

  get draft() {
    return this.meeting.meetingSession.draft;
  }

  /** Whether the user has sent this message. They may have rejoined since then, with another member id. */
  isOwn = ({ sender }: ChatDataModel) => this.meeting.meetingSession.ownMemids.has(sender);

  /** Selects the receiver of the next messages. `undefined` stands for everyone in the chat. */
  selectReceiver(room: ChatRoom, receiver: Member | undefined) {
    const { roomState, meetingSession } = this.meeting;
    const isWaitingRoom = room === MemType.waiting;
    (isWaitingRoom ? meetingSession.waitingRoomReceiver : roomState.chatReceiver).value = receiver;
  }

  /** Sends a message to the whole room or to one member. Returns whether that succeeded. */
  sendChatMessage(text: string, room: ChatRoom, receiver?: Receiver) {
    return this.#send(text, room, receiver ?? { memid: '', mem_type: room, username: '' });
  }

  waitRoomToHostSendChatMessage(text: string) {
    return this.#send(text, MemType.waiting, HOST);
  }

  /** Shows received messages. From another room, it shows only those that the user has sent there. */
  receive(messages: Messages, isFromHere = true) {
    const { outbox } = this.meeting.meetingSession;
    for (const message of messages) if (!outbox.matchReceived(message) && isFromHere) this.#show(message);
  }

  #show(message: ChatDataModel) {
    const { roomState, meetingSession, events } = this.meeting;
    // messages to the viewers of a webinar aren't shown
    const chats = new Map([
      [MemType.meeting, roomState.messages],
      [MemType.waiting, meetingSession.waitingRoomMessages],
    ]);
    const messages = chats.get(message.msg_to_type ?? MemType.viewer);
    if (messages) messages.value = [...messages.value, message];
    events.emit('ReceiveChat', message);
  }

  async #send(text: string, room: ChatRoom, receiver: Receiver): Promise<boolean> {
    const { uuid, selfMember, meetingSession } = this.meeting;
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
    const error = await meetingSession.outbox.send(
      message,
      () => httpSendChatMsg({ uuid, message }),
      (shown) => this.#show(shown),
    );
    // the user may be in another room by now
    if (error) (meetingSession.switcher.room.peek() ?? this.meeting).tell(error.msg, 'fail');
    return !error;
  }
}
