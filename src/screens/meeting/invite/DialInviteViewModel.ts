import { computed, signal } from '@preact/signals';
import { clock } from '../../../core/clock';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import type { Invitations } from '../../../meeting/Invitations';
import { readClipboard } from '../../../platform/clipboard';
import { playKeyTone } from '../../../platform/ring';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { showFailure } from '../../request';
import { dialled, isMobile } from './mobile';

/** As long as that is a whole number. */
const LENGTH = 11;
const HELD = 500;
const REPEAT = 100;

/** A number that is typed and called. */
export class DialInviteViewModel {
  readonly inputValue = signal('');
  /** In groups, unless it is too long for a number. */
  readonly showValue = computed(() => {
    const value = this.inputValue.value;
    if (value.length > LENGTH) return value;
    return [value.slice(0, 3), value.slice(3, 7), value.slice(7)].filter(Boolean).join(' ');
  });
  /** In `dw`. */
  readonly fontSize = computed(() =>
    Math.max(21, 41 - 2 * Math.max(0, this.inputValue.value.length - LENGTH)),
  );
  #stopDeleting = () => {};
  /** The delete key was held and has done its work: its release does no more. */
  #wasHeld = false;

  constructor(
    private readonly invitations: Pick<Invitations, 'invite5GVolte'>,
    private readonly abortSignal: AbortSignal,
    private readonly invited: () => void,
  ) {}

  changeInputValue = (key: string) => {
    playKeyTone(key);
    this.inputValue.value += key;
  };

  deleteInputValue = () => {
    this.inputValue.value = this.inputValue.value.slice(0, -1);
    // With the last digit the key goes, and doesn't tell any more when it is released.
    if (!this.inputValue.value) this.#stopDeleting();
  };

  clickedDelete = () => {
    if (!this.#wasHeld) this.deleteInputValue();
    this.#wasHeld = false;
  };

  /** A held key goes on deleting. */
  longPressDelete = () => {
    this.#stopDeleting();
    this.#wasHeld = false;
    const goOn = () => {
      this.#wasHeld = true;
      this.#stopDeleting = clock.every(REPEAT, this.deleteInputValue, this.abortSignal);
      this.deleteInputValue();
    };
    this.#stopDeleting = clock.after(HELD, goOn, this.abortSignal);
  };

  cancelLongPressDelete = () => this.#stopDeleting();

  paste = (text: string) => {
    const number = dialled(text);
    if (/^\+?\d+$/.test(number)) this.inputValue.value = number;
    else void showNotice('粘贴内容不正确', 'warning');
  };

  clickPasteBtn = async () => this.paste(await readClipboard());

  clickedDialBtn = ignoreWhileBusy(async () => {
    const usertel = this.inputValue.value;
    if (!usertel) return void showNotice('您还没有输入要邀请的手机号', 'fail');
    if (!isMobile(usertel)) return void showNotice('您输入的手机号格式不正确', 'warning');
    const outcome = await whileBusy(this.invitations.invite5GVolte([{ username: usertel, usertel }]));
    if (outcome.ok) this.invited();
    else if (!this.abortSignal.aborted) showFailure(outcome.error);
  });
}
