import { computed, signal } from '@preact/signals';
import { setupPassword } from '../../api/account';
import { navigation, type Page } from '../../core/navigation';
import { showNotice } from '../../ui/overlays/notice';
import { request } from '../request';
import { confirmInputErrorStr, isValidPassword, PASSWORD_RULE } from './passwordRule';

/** Why the password is set: after registering, because the user has forgotten it, or to change it. */
export type SetPasswordType = 'Registered' | 'Forget' | 'Reset';

export class SetPwdViewModel {
  readonly password = signal('');
  readonly confirmation = signal('');
  readonly inputErrorStr = computed(() => (isValidPassword(this.password.value) ? '' : PASSWORD_RULE));
  readonly confirmInputErrorStr = computed(() =>
    confirmInputErrorStr(this.password.value, this.confirmation.value),
  );
  readonly nextBtnAble = computed(
    () => isValidPassword(this.password.value) && this.password.value === this.confirmation.value,
  );
  readonly clickNextBtn;

  constructor(page: Page<'/setPwd'>) {
    const { code, type } = page.args;
    this.clickNextBtn = request(
      page,
      () => setupPassword({ password: this.password.value, code }),
      (done) => {
        showNotice(done, 'complete');
        if (type === 'Reset' && navigation.has('/bottomTabbar')) page.backTo('/bottomTabbar');
        else navigation.replaceAll('/bottomTabbar');
      },
    );
  }
}
