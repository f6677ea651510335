import { signal } from '@preact/signals';
import { updateSetModels } from '../../../api/meetingDefaults';
import { navigation } from '../../../core/navigation';
import { once } from '../../../core/once';
import { userDefault } from '../../../core/UserDefault';
import { ifSlow } from '../../../ui/above/busy';
import { showNotice } from '../../../ui/above/notice';
import type { Way } from '../../joining/enterMeeting';
import { beginMeeting } from '../../joining/ways';
import { newLiveOptions } from '../webinar/liveOptions';
import { CameraPreview } from './CameraPreview';
import { InstantMeeting } from './InstantMeeting';

const themeOf = (name: string) => `${name}的${userDefault.createMeetType.value ? '网络研讨会' : '视频会议'}`;

export class CreateMeetingViewModel {
  readonly theme = signal(themeOf(userDefault.userName.value || 'XXX'));
  readonly preview: CameraPreview;
  readonly #meeting = new InstantMeeting();
  readonly #liveOptions = signal(newLiveOptions());
  #defaults = updateSetModels();

  constructor(private readonly life: AbortSignal) {
    this.preview = new CameraPreview(life);
  }

  /** Nobody meets without the password that they always want, however fast they are. */
  async #waitForDefaults() {
    if (await this.#defaults) return;
    this.#defaults = updateSetModels();
    await this.#defaults;
  }

  gotoSettings = once(async () => {
    await ifSlow(this.#waitForDefaults());
    if (this.life.aborted) return;
    this.#meeting.settle();
    await navigation.open('/CreateMeetingSet', { meeting: this.#meeting });
    if (this.#meeting.lacksPassword) void showNotice('密码为空，会议未设密码', 'warning');
  });

  clickLiveSet = () => void navigation.open('/LiveMeetOptions', this.#liveOptions);

  clickCreateBtn = once(async () => {
    const theme = this.theme.value || themeOf(userDefault.userName.value || '未知');
    if (!theme.trim()) return void showNotice('会议主题不能全为空格', 'fail');
    const create: Way = async (manager, wanted) => {
      await this.#waitForDefaults();
      return wanted.aborted ? undefined : manager.createMeeting(this.#meeting.body(theme), wanted);
    };
    await this.preview.lendTo(() => beginMeeting(create, this.life));
  });
}
