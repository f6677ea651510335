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

/** Seconds until another code may be asked for. */
const PAUSE = 60;
/** By then a captcha is on the screen. */
const CAPTCHA_DELAY_MS = 3000;

export class InputCodePageViewModel {
  readonly tel;
  readonly code = signal('');
  readonly #type;
  readonly flow = computed(() => codeFlows[this.#type.value]);
  /** What a code sets going can't be taken back: until the answer comes, the page stays. */
  #asked: Promise<Outcome<unknown>> | undefined;
  readonly mainBtnAble = computed(() => this.code.value.length === 4);
  /** While it counts, no other code can be asked for. */
  readonly secondsLeft = signal<number | undefined>(undefined);
  readonly isRequested = signal(false);
  /** By which road the service has sent a code. */
  readonly #sentBy = signal<CodeLoginType | undefined>(undefined);
  readonly subTitle = computed(() => {
    const when = this.#sentBy.value === this.#type.value ? '已' : '将';
    return this.flow.value.byVoice ? `语音验证码${when}拨打至` : `短信验证码${when}发送至`;
  });
  /** The code that the service refused. */
  readonly #refused = signal('');
  readonly errorStr = computed(() =>
    this.#refused.value && this.#refused.value === this.code.value ? '请输入正确的验证码' : '',
  );
  readonly #countDowns;
  readonly #captchas;

  constructor(private page: Page<'/inputCodePage'>) {
    this.tel = page.args.telKey;
    this.#type = signal(page.args.typeKey);
    this.#countDowns = new Attempts(page.signal);
    this.#captchas = new Attempts(page.signal);
  }

  /**
   * A host app's captcha covers this page. So a press that comes some seconds later shows that the captcha didn't open,
   * and requests a new one.
   */
  clickGetVCode = ignoreWhileBusy(async () => {
    if (isTv.value) return this.#requestCode('');
    const captcha = unlessAborted(this.#captchas.next(), showCaptchaPlugin());
    const requested = captcha.then((token) => (token === undefined ? undefined : this.#requestCode(token)));
    await Promise.race([requested, clock.sleep(CAPTCHA_DELAY_MS)]);
  });

  async #requestCode(validate: string) {
    this.#startTiming();
    const type = this.#type.value;
    const byMessage = !this.flow.value.byVoice;
    const sent = await whileBusy(getVerificationCode({ tel: this.tel, byMessage, validate }));
    if (!sent.ok) {
      showFailure(sent.error);
      return this.stopTiming();
    }
    this.#sentBy.value = type;
    void showNotice(sent.value, 'complete');
  }

  clickMainBtnAction = async () => {
    if (this.#isAsking() || !this.mainBtnAble.value) return;
    const proof = { tel: this.tel, code: this.code.value };
    const { ask, goOn, refusals } = this.flow.value;
    this.stopTiming();
    this.#refused.value = '';
    this.#asked = ask(proof);
    const reply = await whileBusy(this.#asked).finally(() => {
      this.#asked = undefined;
    });
    if (reply.ok) return goOn(proof, this.page);
    const special = refusals?.[reply.error.result];
    if (special) special();
    else if (isResult(reply.error, ResultCode.wrongCode)) this.#refused.value = proof.code;
    else showFailure(reply.error);
  };

  clickBack = () => {
    if (!this.#isAsking()) this.page.close();
  };

  /** Whoever presses something meanwhile is shown so again. */
  #isAsking() {
    if (this.#asked) void whileBusy(this.#asked);
    return Boolean(this.#asked);
  }

  clickRightBtnAction() {
    const { other } = this.flow.value;
    if (!other) return void showNotice('功能暂未实现', 'fail');
    this.#type.value = other;
    this.code.value = '';
  }

  #startTiming() {
    const abortSignal = this.#countDowns.next();
    const start = clock.elapsed();
    this.#refused.value = '';
    this.isRequested.value = true;
    this.secondsLeft.value = PAUSE;
    clock.every(
      1000,
      () => {
        const left = PAUSE - Math.round((clock.elapsed() - start) / 1000);
        if (left < 0) this.stopTiming();
        else this.secondsLeft.value = left;
      },
      abortSignal,
    );
  }

  stopTiming() {
    this.#countDowns.end();
    this.secondsLeft.value = undefined;
  }
}
