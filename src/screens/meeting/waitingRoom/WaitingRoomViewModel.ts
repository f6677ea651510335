import { signal } from '@preact/signals';
import { type ChatDataModel, MemType } from '../../../api/records/member';
import { Attempts } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Meeting } from '../../../meeting/Meeting';

const SHOWN_FOR = 5000;

/** What the host writes to those who wait: shown for a while, and marked until it was read. */
export class WaitingRoomViewModel {
  readonly bubble = signal<ChatDataModel>();
  readonly isUnread = signal(false);
  readonly #shown: Attempts;

  constructor(
    private readonly meeting: Pick<Meeting, 'events' | 'selfMember'>,
    abortSignal: AbortSignal,
  ) {
    this.#shown = new Attempts(abortSignal);
    meeting.events.on('ReceiveChat', (message) => this.#receive(message), abortSignal);
  }

  #receive(message: ChatDataModel) {
    if (message.msg_to_type !== MemType.waiting) return;
    if (message.sender === this.meeting.selfMember.memid) return;
    this.bubble.value = message;
    this.isUnread.value = true;
    const hide = () => {
      this.bubble.value = undefined;
    };
    clock.after(SHOWN_FOR, hide, this.#shown.next());
  }
}
