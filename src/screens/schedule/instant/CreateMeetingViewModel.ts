import { signal } from '@preact/signals';
import { areDefaultsKnown, updateSetModels } from '../../../api/meetingDefaults';
import { ConferenceType, conferenceName } from '../../../api/records/meeting';
import { Attempts } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { navigation } from '../../../core/navigation';
import { failed } from '../../../core/result';
import { userDefault } from '../../../core/UserDefault';
import { showAlert } from '../../../ui/overlays/alerts';
import { showBusyIfSlow } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { enterMeeting, type JoinCall } from '../../joining/enterMeeting';
import { startMeeting } from '../../joining/waysToJoin';
import { newLiveOptions } from '../webinar/liveOptions';
import { CameraPreview } from './CameraPreview';
import { InstantMeeting } from './InstantMeeting';

const DEFAULTS_TIMEOUT_MS = 5000;

const NO_DEFAULTS = { result: 'defaults', msg: '' };
const START_UNPROTECTED_QUESTION = {
  title: '提示',
  content: '暂时无法获取您的会议设置，是否不使用会议密码和等待室，直接开始会议？',
  confirm: '直接开始',
  cancel: '取消',
};

const defaultTheme = (name: string) => {
  const type = userDefault.createMeetType.value ? ConferenceType.webinar : ConferenceType.video;
  return `${name}的${conferenceName(type)}`;
};

export class CreateMeetingViewModel {
  readonly theme = signal(defaultTheme(userDefault.userName.value || 'XXX'));
  readonly preview: CameraPreview;
  readonly #meeting = new InstantMeeting();
  readonly #liveOptions = signal(newLiveOptions());
  #defaults = updateSetModels();

  constructor(private readonly abortSignal: AbortSignal) {
    this.preview = new CameraPreview(abortSignal);
  }

  /** Waits for the user's defaults. Returns false if they couldn't be loaded, and then the next call tries again. */
  async #loadDefaults(signal: AbortSignal): Promise<boolean> {
    this.#defaults = this.#defaults.then((isLoaded) => isLoaded || updateSetModels());
    await Promise.race([this.#defaults, clock.sleep(DEFAULTS_TIMEOUT_MS, signal)]);
    if (!areDefaultsKnown()) this.#defaults = Promise.resolve(false);
    return areDefaultsKnown();
  }

  gotoSettings = ignoreWhileBusy(async () => {
    const attempts = new Attempts(this.abortSignal);
    const signal = attempts.next();
    const loading = this.#loadDefaults(signal);
    await showBusyIfSlow(loading, () => attempts.end());
    if (signal.aborted) return;
    if (!(await loading)) return void showNotice('暂时无法获取会议设置', 'fail');
    this.#meeting.applyDefaults();
    await navigation.open('/CreateMeetingSet', { meeting: this.#meeting });
    const missing = this.#meeting.missingPasswords;
    if (missing.length) void showNotice(`${missing.join('和')}为空，未设密码`, 'warning');
  });

  clickLiveSet = () => void navigation.open('/LiveMeetOptions', this.#liveOptions);

  clickCreateBtn = ignoreWhileBusy(async () => {
    const theme = this.theme.value || defaultTheme(userDefault.userName.value || '未知');
    if (!theme.trim()) return void showNotice('会议主题不能全为空格', 'fail');
    const create: JoinCall = async (manager, signal) =>
      manager.createMeeting(this.#meeting.body(theme), signal);
    // otherwise a user who is fast would start a meeting without the usual password
    const createProtected: JoinCall = async (manager, signal) => {
      const isLoaded = await this.#loadDefaults(signal);
      if (signal.aborted) return undefined;
      return isLoaded ? create(manager, signal) : failed(NO_DEFAULTS);
    };
    const askToStartUnprotected = async () =>
      (await showAlert(START_UNPROTECTED_QUESTION, this.abortSignal))
        ? enterMeeting(create, this.abortSignal)
        : undefined;
    await this.preview.releaseFor(() =>
      startMeeting(createProtected, this.abortSignal, { [NO_DEFAULTS.result]: askToStartUnprotected }),
    );
  });
}
