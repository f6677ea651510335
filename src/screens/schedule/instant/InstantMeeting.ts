import { signal } from '@preact/signals';
import { createMeetBody, defaultOf, meetPassWord, waitRoomEnable } from '../../../api/meetingDefaults';
import type { CreateMeetModel } from '../../../api/records/meeting';
import { userDefault } from '../../../core/UserDefault';

/** A password that can be switched off. */
export class Protection {
  readonly isOn = signal(false);
  readonly text = signal('');

  /** The person has seen and settled it; until then it is as the defaults say. */
  take(password: string) {
    this.isOn.value = password !== '';
    this.text.value = password;
  }

  get value() {
    return (this.isOn.value && this.text.value) || undefined;
  }
}

/** A meeting that is about to start. What was settled for it holds, also when the person's defaults arrive later. */
export class InstantMeeting {
  readonly password = new Protection();
  readonly livePassword = new Protection();
  readonly waitingRoom = signal(false);
  #isSettled = false;

  /** From now on the person decides. */
  settle() {
    if (this.#isSettled) return;
    this.#isSettled = true;
    this.password.take(defaultOf(meetPassWord()));
    this.waitingRoom.value = defaultOf(waitRoomEnable()) === '1';
  }

  /** A password was wanted and is missing. */
  get lacksPassword() {
    return [this.password, this.livePassword].some(({ isOn, text }) => isOn.value && !text.value);
  }

  body(theme: string): CreateMeetModel {
    const body = createMeetBody();
    const settings = { ...body.settings, water_mark_mode: 0 };
    if (this.#isSettled) {
      body.password = this.password.value;
      settings.is_enable_waiting_room = Number(this.waitingRoom.value);
    }
    return {
      ...body,
      theme,
      settings,
      live_password: userDefault.createMeetType.value ? this.livePassword.value : undefined,
      ...(userDefault.createMeetRandom.value && { confid: '' }),
    };
  }
}
