import { signal } from '@preact/signals';
import { onAbort } from '../../../core/abortSignals';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { type Invitations, RoomSystem } from '../../../meeting/Invitations';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { showFailure } from '../../request';

const PAIR_CODE_LENGTH = 6;

/** Invites a room system by the pairing code on its screen, or by calling its address. */
export class SipInviteViewModel {
  /** 0: the room system dials in. 1: the service calls it. */
  readonly tabIndex;
  readonly warnText = signal('');
  readonly pairCode = signal('');
  readonly protocolType;
  readonly address;

  /** If the service is still calling a room system, the page shows that call. */
  constructor(
    readonly invitations: Invitations,
    abortSignal: AbortSignal,
    private readonly onPaired: () => void,
  ) {
    const call = invitations.roomCall.peek();
    this.tabIndex = signal(call ? 1 : 0);
    this.protocolType = signal(call?.system ?? RoomSystem.sip);
    this.address = signal(call?.target ?? '');
    onAbort(abortSignal, this.pairCode.subscribe(this.#formatCode));
  }

  /** Pairing codes consist of capital letters. */
  #formatCode = (typed: string) => {
    this.pairCode.value = typed
      .replace(/[^a-z]/gi, '')
      .slice(0, PAIR_CODE_LENGTH)
      .toUpperCase();
    this.warnText.value = '';
  };

  choose = (index: number) => {
    this.tabIndex.value = index;
    this.warnText.value = '';
  };

  clickedInvite = ignoreWhileBusy(async () => {
    const code = this.pairCode.value;
    if (code.length < PAIR_CODE_LENGTH) {
      this.warnText.value = '请输入6位配对码';
      return;
    }
    this.warnText.value = '';
    const outcome = await whileBusy(this.invitations.inviteInCome(code));
    if (outcome.ok) this.onPaired();
    else this.warnText.value = outcome.error.msg;
  });

  clickedCallIP = ignoreWhileBusy(async () => {
    const outcome = await whileBusy(
      this.invitations.inviteOutGoing(this.protocolType.value, this.address.value.trim()),
    );
    if (outcome.ok) void showNotice('已呼叫', 'complete');
    else showFailure(outcome.error);
  });

  cancelCallIP = ignoreWhileBusy(async () => {
    const outcome = await whileBusy(this.invitations.cancelSipInvite());
    if (!outcome.ok) showFailure(outcome.error);
  });
}
