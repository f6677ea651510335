import { computed, signal } from '@preact/signals';
import { getVerificationCode } from '../../api/account';
import type { Outcome } from '../../api/operation';
import { isResult, ResultCode } from '../../api/resultCodes';
import { Attempts, unlessAborted } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { showCaptchaPlugin } from '../../platform/captcha';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { showFailure } from '../request';
import { type CodeLoginType, codeFlows } from './codeFlows';

/** The user can request another code after this many seconds. */
const COUNTDOWN_SECONDS = 60;
/** If the captcha isn't visible after this time, it has failed to open. */
const CAPTCHA_DELAY_MS = 3000;

export class InputCodePageViewModel {
  readonly tel;
  readonly code = signal('');
  readonly #type;
  readonly flow = computed(() => codeFlows[this.#type.value]);
  /** The user can't leave the page until the service has responded, because a submitted code can't be taken back. */
  #submission: Promise<Outcome<unknown>> | undefined;
  readonly mainBtnAble = computed(() => this.code.value.length === 4);
  /** `undefined` when the user can request a code. */
  readonly secondsLeft = signal<number | undefined>(undefined);
  readonly wasRequested = signal(false);
  /** The flow for which the service last sent a code. */
  readonly #sentFor = signal<CodeLoginType | undefined>(undefined);
  readonly subTitle = computed(() => {
    const when = this.#sentFor.value === this.#type.value ? '已' : '将';
    return this.flow.value.byVoice ? `语音验证码${when}拨打至` : `短信验证码${when}发送至`;
  });
  readonly #rejectedCode = signal('');
  readonly errorStr = computed(() =>
    this.#rejectedCode.value && this.#rejectedCode.value === this.code.value ? '请输入正确的验证码' : '',
  );
  readonly #countdowns;
  readonly #captchas;

  constructor(private page: Page<'/inputCodePage'>) {
    this.tel = page.args.telKey;
    this.#type = signal(page.args.typeKey);
    this.#countdowns = new Attempts(page.signal);
    this.#captchas = new Attempts(page.signal);
  }

  /**
   * The host app's captcha covers the button. If the user can press it again after some seconds, the captcha didn't
   * open, so a new one is requested.
   */
  clickGetVCode = ignoreWhileBusy(async () => {
    if (isTv.value) return this.#requestCode('');
    const captcha = unlessAborted(this.#captchas.next(), showCaptchaPlugin());
    const requested = captcha.then((token) => (token === undefined ? undefined : this.#requestCode(token)));
    await Promise.race([requested, clock.sleep(CAPTCHA_DELAY_MS)]);
  });

  async #requestCode(validate: string) {
    this.#startCountdown();
    const type = this.#type.value;
    const byMessage = !this.flow.value.byVoice;
    const sent = await whileBusy(getVerificationCode({ tel: this.tel, byMessage, validate }));
    if (!sent.ok) {
      showFailure(sent.error);
      return this.stopCountdown();
    }
    this.#sentFor.value = type;
    void showNotice(sent.value, 'complete');
  }

  clickMainBtnAction = async () => {
    if (this.#isSubmitting() || !this.mainBtnAble.value) return;
    const proof = { tel: this.tel, code: this.code.value };
    const { submit, onSuccess, onRejected } = this.flow.value;
    this.stopCountdown();
    this.#rejectedCode.value = '';
    this.#submission = submit(proof);
    const reply = await whileBusy(this.#submission).finally(() => {
      this.#submission = undefined;
    });
    if (reply.ok) return onSuccess(proof, this.page);
    const handleRejection = onRejected?.[reply.error.result];
    if (handleRejection) handleRejection(proof);
    else if (isResult(reply.error, ResultCode.wrongCode)) this.#rejectedCode.value = proof.code;
    else showFailure(reply.error);
  };

  clickBack = () => {
    if (!this.#isSubmitting()) this.page.close();
  };

  /** If a code is being submitted, shows the busy indicator again, because the user has pressed something. */
  #isSubmitting() {
    if (this.#submission) void whileBusy(this.#submission);
    return Boolean(this.#submission);
  }

  clickRightBtnAction() {
    const { other } = this.flow.value;
    if (!other) return void showNotice('功能暂未实现', 'fail');
    this.#type.value = other;
    this.code.value = '';
  }

  #startCountdown() {
    const abortSignal = this.#countdowns.next();
    const start = clock.elapsed();
    this.#rejectedCode.value = '';
    this.wasRequested.value = true;
    this.secondsLeft.value = COUNTDOWN_SECONDS;
    clock.every(
      1000,
      () => {
        const left = COUNTDOWN_SECONDS - Math.round((clock.elapsed() - start) / 1000);
        if (left < 0) this.stopCountdown();
        else this.secondsLeft.value = left;
      },
      abortSignal,
    );
  }

  stopCountdown() {
    this.#countdowns.end();
    this.secondsLeft.value = undefined;
  }
}
