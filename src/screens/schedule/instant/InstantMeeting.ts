import { signal } from '@preact/signals';
import { createMeetBody, defaultOf, meetPassWord, waitRoomEnable } from '../../../api/meetingDefaults';
import type { CreateMeetModel } from '../../../api/records/meeting';
import { userDefault } from '../../../core/UserDefault';
import { PasswordSetting } from '../../preferences/PasswordSetting';

/** The settings of an instant meeting that hasn't started yet. */
export class InstantMeeting {
  readonly password = new PasswordSetting();
  readonly livePassword = new PasswordSetting();
  readonly waitingRoom = signal(false);
  #hasOwnSettings = false;

  /**
   * Copies the user's defaults before they can be changed for this meeting. Later changes of the defaults have no
   * effect.
   */
  applyDefaults() {
    if (this.#hasOwnSettings) return;
    this.#hasOwnSettings = true;
    this.password.set(defaultOf(meetPassWord()));
    this.waitingRoom.value = defaultOf(waitRoomEnable()) === '1';
  }

  /** The names of the passwords that are switched on, but empty. */
  get missingPasswords(): string[] {
    const isLiveMissing = userDefault.createMeetType.value && this.livePassword.isMissing;
    return [...(this.password.isMissing ? ['会议密码'] : []), ...(isLiveMissing ? ['直播会议密码'] : [])];
  }

  body(theme: string): CreateMeetModel {
    const body = createMeetBody();
    const settings = { ...body.settings, water_mark_mode: 0 };
    if (this.#hasOwnSettings) {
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
