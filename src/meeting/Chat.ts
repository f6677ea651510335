import { computed, signal } from '@preact/signals';
import { httpSendChatMsg } from '../api/participants';
import type { ChatDataModel, MemberDataModel } from '../api/records/member';
import type { Meeting } from './Meeting';

/** `msg_to_type`: where a message is read. */
export enum ChatRoom {
  meeting = 1,
  other = 2,
  /** Between those who wait and the host. */
  waitingRoom = 3,
}

type Receiver = Pick<MemberDataModel, 'memid' | 'mem_type' | 'username'>;

/** Who waits does not know the host, and writes to whoever it is. */
const HOST: Receiver = { memid: 'host', mem_type: 1, username: '' };

export class Chat {
  readonly #messages = signal<readonly ChatDataModel[]>([]);
  readonly meetingChatList = this.#in(ChatRoom.meeting);
  readonly waitingChatList = this.#in(ChatRoom.waitingRoom);

  constructor(private readonly meeting: Meeting) {}

  /** To everybody in the room, or to one of them. The message comes back by the push channel. */
  sendChatMessage(text: string, room: ChatRoom, receiver?: Receiver) {
    return this.#send(text, room, receiver ?? { memid: '', mem_type: room, username: '' });
  }

  waitRoomToHostSendChatMessage(text: string) {
    return this.#send(text, ChatRoom.waitingRoom, HOST);
  }

  receive(messages: readonly ChatDataModel[]) {
    this.#messages.value = [...this.#messages.value, ...messages];
    for (const message of messages) this.meeting.events.emit('ReceiveChat', message);
  }

  #in(room: ChatRoom) {
    return computed(() => this.#messages.value.filter(({ msg_to_type }) => msg_to_type === room));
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
    const outcome = await httpSendChatMsg({ uuid, message });
    if (!outcome.ok) this.meeting.tell(outcome.error.msg, 'fail');
    return outcome.ok;
  }
}
