import { computed, signal } from '@preact/signals';
import { clock } from '../../../core/clock';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import type { Invitations } from '../../../meeting/Invitations';
import { readClipboard } from '../../../platform/clipboard';
import { playKeyTone } from '../../../platform/ring';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { showFailure } from '../../request';
import { isMobile, toDialString } from './mobile';

/** The length of a mobile number. */
const NUMBER_LENGTH = 11;
const LONG_PRESS_MS = 500;
const DELETE_INTERVAL_MS = 100;

/** The number on the dial pad, and the request that calls it. */
export class DialInviteViewModel {
  readonly inputValue = signal('');
  /** The number in groups of 3, 4 and 4 digits, unless it is longer. */
  readonly showValue = computed(() => {
    const value = this.inputValue.value;
    if (value.length > NUMBER_LENGTH) return value;
    return [value.slice(0, 3), value.slice(3, 7), value.slice(7)].filter(Boolean).join(' ');
  });
  /** In `dw`. Shrinks for long numbers. */
  readonly fontSize = computed(() =>
    Math.max(21, 41 - 2 * Math.max(0, this.inputValue.value.length - NUMBER_LENGTH)),
  );
  #stopDeleting = () => {};
  /** Whether the delete key was held. Then its click is ignored. */
  #wasHeld = false;

  constructor(
    private readonly invitations: Pick<Invitations, 'invite5GVolte'>,
    private readonly abortSignal: AbortSignal,
    private readonly onInvited: () => void,
  ) {}

  changeInputValue = (key: string) => {
    playKeyTone(key);
    this.inputValue.value += key;
  };

  deleteInputValue = () => {
    this.inputValue.value = this.inputValue.value.slice(0, -1);
    // the key disappears with the last digit, so its release isn't reported
    if (!this.inputValue.value) this.#stopDeleting();
  };

  clickedDelete = () => {
    if (!this.#wasHeld) this.deleteInputValue();
    this.#wasHeld = false;
  };

  /** Deletes one digit after the other while the key is held. */
  longPressDelete = () => {
    this.#stopDeleting();
    this.#wasHeld = false;
    const deleteRepeatedly = () => {
      this.#wasHeld = true;
      this.#stopDeleting = clock.every(DELETE_INTERVAL_MS, this.deleteInputValue, this.abortSignal);
      this.deleteInputValue();
    };
    this.#stopDeleting = clock.after(LONG_PRESS_MS, deleteRepeatedly, this.abortSignal);
  };

  cancelLongPressDelete = () => this.#stopDeleting();

  paste = (text: string) => {
    const number = toDialString(text);
    if (/^\+?\d+$/.test(number)) this.inputValue.value = number;
    else void showNotice('粘贴内容不正确', 'warning');
  };

  clickPasteBtn = async () => this.paste(await readClipboard());

  clickedDialBtn = ignoreWhileBusy(async () => {
    const usertel = this.inputValue.value;
    if (!usertel) return void showNotice('您还没有输入要邀请的手机号', 'fail');
    if (!isMobile(usertel)) return void showNotice('您输入的手机号格式不正确', 'warning');
    const outcome = await whileBusy(this.invitations.invite5GVolte([{ username: usertel, usertel }]));
    if (outcome.ok) this.onInvited();
    else if (!this.abortSignal.aborted) showFailure(outcome.error);
  });
}
