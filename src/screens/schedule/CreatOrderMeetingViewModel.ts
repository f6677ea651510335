import { computed, signal } from '@preact/signals';
import { isNetworkError } from '../../api/failures';
import { moveRule } from '../../api/records/recurrence';
import type { OrderModel, ReservationSettings } from '../../api/records/reservation';
import { editorOrderMeeting, httpCreateOrderMeeting, newReservation } from '../../api/reservations';
import { clock } from '../../core/clock';
import { fromWire, toWire } from '../../core/dates';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { ok } from '../../core/result';
import { userDefault } from '../../core/UserDefault';
import { isInCalendar, putInCalendar, removeFromCalendar } from '../../platform/calendar';
import { requestPermission } from '../../platform/permission';
import { showAlert } from '../../ui/overlays/alerts';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { showEditTimeSelect } from '../../ui/pickers/editTimeSelect';
import { keepChanges } from '../drafts';
import { PasswordSetting } from '../preferences/PasswordSetting';
import { request, showFailure } from '../request';
import { loadCreated, loadLatest, NOT_FOUND, showOwnChange } from './latest';
import { hasAllChanges, mergeChanges } from './mergeChanges';
import { timesOf } from './times';
import { newLiveOptions } from './webinar/liveOptions';

const MINUTE_MS = 60_000;

/** The titles of the form's rows, by the field that each of them changes. */
const FIELD_NAMES: { [field: string]: string } = {
  theme: '会议主题',
  start_time: '开始时间',
  duration: '时长',
  password: '会议密码',
  is_enable_waiting_room: '使用等待室',
  is_allow_join_before_host: '在主持人进入前加入',
  is_open_participant_video_when_join: '入会时所有人视频开启',
  participant_join_mute_type: '入会时所有人静音开启',
};

const conflictQuestion = (names: readonly string[]) => ({
  title: '会议已在其他设备上修改',
  content: `其他设备也修改了${names.map((name) => `“${name}”`).join('、')}。\n替换：以您现在填写的内容为准\n返回：保留该修改，您可以继续编辑`,
  confirm: '替换',
  cancel: '返回',
});

/** The form for a new meeting, or for changing a scheduled one. */
export class CreatOrderMeetingViewModel {
  readonly isEdit;
  readonly isWebinar;
  readonly liveOptions = signal(newLiveOptions());
  readonly theme = signal('');
  readonly start = signal(new Date(0));
  readonly durationMinutes = signal(0);
  readonly isSaveCalendar;
  readonly isRandomMeetingId = signal(false);
  readonly password = new PasswordSetting();
  readonly settings = signal<ReservationSettings>({});
  /** The meeting before the user's changes. It always has a start time. */
  readonly #original = signal<OrderModel>({});
  /** A meeting that was sent without a response. The service may have saved it. */
  #unconfirmed?: OrderModel;
  /** False if only one meeting of a series is changed. */
  readonly #isWholeSeries: boolean;
  readonly #initialContent;
  readonly #send;

  constructor(private readonly page: Page<'/CreatOrderMeeting'>) {
    const { orderModel, canCycle = true } = page.args ?? {};
    this.isEdit = Boolean(orderModel);
    this.isWebinar = !orderModel && userDefault.createMeetType.value;
    this.#isWholeSeries = canCycle;
    this.isSaveCalendar = signal(isInCalendar(orderModel?.reserve_id ?? ''));
    const original = orderModel ?? { ...newReservation(), operator: userDefault.userid.value };
    this.#edit(original);
    this.#initialContent = this.#content;
    const { theme, start, durationMinutes, isRandomMeetingId, settings, isSaveCalendar, liveOptions } = this;
    const fields = [theme, start, durationMinutes, isRandomMeetingId, settings, isSaveCalendar, liveOptions];
    // the switch for the password, but not the password itself
    keepChanges(page, `plan ${original.reserve_id} ${canCycle}`, [...fields, this.password.isOn]);
    this.#send = request(
      page,
      () => this.#saveOrder(),
      (saved) => this.#leave(saved),
    );
  }

  /** The theme that is used if the field is empty. */
  readonly defaultTheme = computed(
    () => this.#original.value.theme || `${userDefault.userName.value ?? ''}的会议`,
  );

  /** The reservation as it will be sent. */
  readonly order = computed((): OrderModel => {
    const original = this.#original.value;
    const randomNumber = original.reserve_id ? original.confid : '';
    return {
      ...original,
      theme: this.theme.value.trim() ? this.theme.value : this.defaultTheme.value,
      start_time: toWire(this.start.value),
      duration: this.durationMinutes.value * 60,
      password: this.password.value ?? '',
      confid: this.isRandomMeetingId.value ? randomNumber : userDefault.userMeetingid.value,
      settings: this.settings.value,
      cycle_type: original.cycle_type ?? 0,
      cycle_info: moveRule(original, fromWire(original.start_time)!, this.start.value),
      cycle_id: this.#isWholeSeries ? original.cycle_id : '',
    };
  });

  get #content() {
    return JSON.stringify([this.order.value, this.isSaveCalendar.value, this.liveOptions.value]);
  }

  readonly hasChanges = () => this.#content !== this.#initialContent;

  /** Fills the form with `content`, which is `original` with the user's unsaved changes. */
  #edit(original: OrderModel, content = original) {
    const minutesAhead = this.isEdit ? 30 : 45;
    const defaultStart = new Date(clock.now() + minutesAhead * MINUTE_MS);
    this.#original.value = { ...original, start_time: toWire(fromWire(original.start_time) ?? defaultStart) };
    const { theme = '', duration = 1800, password = '', confid, settings } = content;
    this.theme.value = this.isEdit ? theme : '';
    this.start.value = fromWire(content.start_time) ?? defaultStart;
    this.durationMinutes.value = Math.floor(duration / 60);
    this.isRandomMeetingId.value = Boolean(confid) && confid !== userDefault.userMeetingid.value;
    // if the switch is on without a password, it stays on
    if (password !== (this.password.value ?? '')) this.password.set(password);
    this.settings.value = { water_mark_mode: 0, ...settings };
  }

  readonly change = (settings: ReservationSettings) => {
    this.settings.value = { ...this.settings.value, ...settings };
  };

  readonly chooseStart = async () => {
    const start = await showEditTimeSelect(this.start.value);
    if (start) this.start.value = start;
  };

  readonly calendarSwitchChange = async (on: boolean) => {
    if (on && !(await requestPermission('calendar'))) return false;
    this.isSaveCalendar.value = on;
    return true;
  };

  readonly save = ignoreWhileBusy(async () => {
    const isReady = !this.isEdit || (await this.#mergeOtherDevices());
    // the user may have discarded the changes in the meantime
    if (isReady && !this.page.signal.aborted) await this.#send();
  });

  /**
   * Adds to the form what other devices have changed since it was opened. If the user has changed the same fields, asks
   * which values to keep. Returns whether the form can be sent.
   */
  async #mergeOtherDevices(): Promise<boolean> {
    const original = this.#original.value;
    const latest = await whileBusy(loadLatest(original, this.#isWholeSeries));
    const sent = this.#unconfirmed;
    if (!latest.ok) {
      // repeating a request that the service has already handled could create a second series
      if (sent) showFailure(latest.error);
      return !sent;
    }
    const before = sent && hasAllChanges(original, sent, latest.value) ? sent : original;
    const merge = (isOwnPreferred: boolean) =>
      mergeChanges(before, this.order.value, latest.value, isOwnPreferred);
    const { conflicts } = merge(false);
    const names = conflicts.flatMap((field) => FIELD_NAMES[field] ?? []);
    const isConfirmed = !names.length || Boolean(await showAlert(conflictQuestion(names), this.page.signal));
    this.#edit(latest.value, merge(isConfirmed).order);
    return isConfirmed;
  }

  async #saveOrder() {
    if (this.#unconfirmed && !this.isEdit) {
      const created = await loadCreated(this.#unconfirmed);
      if (this.page.signal.aborted) return created;
      if (created.ok) this.#original.value = created.value;
      else if (created.error !== NOT_FOUND) return created;
    }
    this.#unconfirmed = undefined;
    const order = this.order.value;
    const reply = await (order.reserve_id ? editorOrderMeeting(order) : httpCreateOrderMeeting(order));
    if (!reply.ok) {
      if (isNetworkError(reply.error)) this.#unconfirmed = order;
      return reply;
    }
    const saved = { ...order, ...reply.value };
    const before = this.page.args?.orderModel;
    void showOwnChange({ before, after: saved, isSeries: this.#isWholeSeries });
    this.#updateCalendar(saved);
    return ok(saved);
  }

  #leave(saved: OrderModel) {
    if (this.password.isMissing) void showNotice('密码为空，会议未设密码', 'warning');
    if (this.isEdit && this.#isWholeSeries) this.page.backTo('/bottomTabbar');
    this.page.close(this.isEdit ? saved : undefined);
  }

  /** Adds the saved meeting to the device's calendar, or removes it there. */
  #updateCalendar(order: OrderModel) {
    const { reserve_id = '', theme = '', confid = '' } = order;
    const times = timesOf(order);
    const before = this.page.args?.orderModel?.reserve_id;
    // the service may give a changed meeting a new id
    if (before && before !== reserve_id) void removeFromCalendar(before);
    if (this.isSaveCalendar.value && times) void putInCalendar(reserve_id, { theme, confid, ...times });
    else void removeFromCalendar(reserve_id);
  }
}
