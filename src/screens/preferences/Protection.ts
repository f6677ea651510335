import { signal } from '@preact/signals';

/** A password that can be switched off. */
export class Protection {
  readonly isOn = signal(false);
  readonly text = signal('');

  take(password: string) {
    this.isOn.value = password !== '';
    this.text.value = password;
  }

  get value() {
    return (this.isOn.value && this.text.value) || undefined;
  }

  /** It was wanted and is missing. */
  get isMissing() {
    return this.isOn.value && !this.text.value;
  }
}
