import { signal } from '@preact/signals';

/** The setting for a password, with a switch and a text field. */
export class PasswordSetting {
  readonly isOn = signal(false);
  readonly text = signal('');

  set(password: string) {
    this.isOn.value = password !== '';
    this.text.value = password;
  }

  get value() {
    return (this.isOn.value && this.text.value) || undefined;
  }

  /** Whether the switch is on, but the password is empty. */
  get isMissing() {
    return this.isOn.value && !this.text.value;
  }
}
