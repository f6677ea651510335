import { signal } from '@preact/signals';
import { type ChatDataModel, MemType } from '../../../api/records/member';
import { Attempts } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Meeting } from '../../../meeting/Meeting';

const MESSAGE_DURATION_MS = 5000;

/** The latest message of the host, shown for 5 s, and whether there are unread ones. */
export class WaitingRoomViewModel {
  readonly bubble = signal<ChatDataModel>();
  readonly isUnread = signal(false);
  readonly #timer: Attempts;

  constructor(
    private readonly meeting: Pick<Meeting, 'events' | 'chat'>,
    abortSignal: AbortSignal,
  ) {
    this.#timer = new Attempts(abortSignal);
    meeting.events.on('ReceiveChat', (message) => this.#receive(message), abortSignal);
  }

  #receive(message: ChatDataModel) {
    if (message.msg_to_type !== MemType.waiting) return;
    if (this.meeting.chat.isOwn(message)) return;
    this.bubble.value = message;
    this.isUnread.value = true;
    const hide = () => {
      this.bubble.value = undefined;
    };
    clock.after(MESSAGE_DURATION_MS, hide, this.#timer.next());
  }
}
