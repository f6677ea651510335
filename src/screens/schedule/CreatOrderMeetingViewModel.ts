import { computed, signal } from '@preact/signals';
import { movedCycle } from '../../api/records/recurrence';
import type { OrderModel, ReservationSettings } from '../../api/records/reservation';
import {
  editorOrderMeeting,
  httpCreateOrderMeeting,
  markSaved,
  newReservation,
  planOf,
} from '../../api/reservations';
import { clock } from '../../core/clock';
import { fromWire, toWire } from '../../core/dates';
import { EventBus } from '../../core/EventBus';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { isInCalendar, putInCalendar, removeFromCalendar } from '../../platform/calendar';
import { requestPermission } from '../../platform/permission';
import { showNotice } from '../../ui/overlays/notice';
import { showEditTimeSelect } from '../../ui/pickers/editTimeSelect';
import { OverwriteCheck } from '../OverwriteCheck';
import { Protection } from '../preferences/Protection';
import { request } from '../request';
import { latest } from './latest';
import { timesOf } from './times';
import { newLiveOptions } from './webinar/liveOptions';

const MINUTE = 60_000;

const CHANGED = {
  title: '会议已在其他设备上修改',
  content: '替换：以您现在填写的内容为准\n返回：保留该修改，您可以继续编辑',
};

/** A meeting that is being planned or changed. What the form was given stays as it is. */
export class CreatOrderMeetingViewModel {
  readonly isEdit;
  readonly isWebinar;
  readonly liveOptions = signal(newLiveOptions());
  /** Stands for an empty theme. */
  readonly usualTheme;
  readonly theme;
  readonly start;
  readonly minutes;
  readonly isSaveCalendar;
  readonly isRandomMeetingId;
  readonly password = new Protection();
  readonly settings;
  readonly save;
  readonly #given: OrderModel;
  readonly #givenStart: Date;
  readonly #isWhole: boolean;

  constructor(private readonly page: Page<'/CreatOrderMeeting'>) {
    const { orderModel, canCycle = true } = page.args ?? {};
    const given = orderModel ?? { ...newReservation(), operator: userDefault.userid.value };
    const { theme = '', duration = 1800, password = '', confid, reserve_id = '', settings } = given;
    const minutesAhead = orderModel ? 30 : 45;
    this.isEdit = Boolean(orderModel);
    this.#given = given;
    this.#givenStart = fromWire(given.start_time) ?? new Date(clock.now() + minutesAhead * MINUTE);
    this.#isWhole = canCycle;
    this.isWebinar = !orderModel && userDefault.createMeetType.value;
    this.usualTheme = theme || `${userDefault.userName.value ?? ''}的会议`;
    this.theme = signal(orderModel ? theme : '');
    this.start = signal(this.#givenStart);
    this.minutes = signal(Math.floor(duration / 60));
    this.isSaveCalendar = signal(isInCalendar(reserve_id));
    this.isRandomMeetingId = signal(Boolean(confid) && confid !== userDefault.userMeetingid.value);
    this.password.take(password);
    this.settings = signal<ReservationSettings>({ water_mark_mode: 0, ...settings });
    const send = request(
      page,
      () => this.#send(),
      (saved) => this.#leave(saved),
    );
    const replacing = new OverwriteCheck(planOf(given));
    const isWanted = () =>
      replacing.mayOverwrite({ own: planOf(this.order.value), there: this.#planned(), question: CHANGED });
    this.save = ignoreWhileBusy(async () => {
      if (!this.isEdit || (await isWanted())) await send();
    });
  }

  /** The reservation as it will be sent. */
  readonly order = computed((): OrderModel => {
    const given = this.#given;
    const unknownNumber = this.isEdit ? given.confid : '';
    return {
      ...given,
      theme: this.theme.value.trim() ? this.theme.value : this.usualTheme,
      start_time: toWire(this.start.value),
      duration: this.minutes.value * 60,
      password: this.password.value ?? '',
      confid: this.isRandomMeetingId.value ? unknownNumber : userDefault.userMeetingid.value,
      settings: this.settings.value,
      cycle_type: given.cycle_type ?? 0,
      cycle_info: movedCycle(given, this.#givenStart, this.start.value),
      cycle_id: this.#isWhole ? given.cycle_id : '',
    };
  });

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

  /** What follows when the service has it. */
  #leave(saved: OrderModel) {
    if (this.password.isMissing) void showNotice('密码为空，会议未设密码', 'warning');
    const isOneOfSeries = this.isEdit && !this.#isWhole;
    this.page.close(isOneOfSeries ? { ...this.order.value, ...saved } : undefined);
    if (this.isEdit && this.#isWhole) navigation.popUntil('/bottomTabbar');
  }

  /** How the meeting is planned now, if that can be found out. */
  async #planned(): Promise<string | undefined> {
    const found = await latest(this.#given, this.#isWhole);
    // the next one of a series may be another by now
    const isSame = found.ok && found.value.reserve_id === this.#given.reserve_id;
    return isSame ? planOf(found.value) : undefined;
  }

  async #send() {
    const order = this.order.value;
    const reply = await (order.reserve_id ? editorOrderMeeting(order) : httpCreateOrderMeeting(order));
    if (!reply.ok) return reply;
    const saved = { ...order, ...reply.value };
    markSaved(saved, this.isEdit ? this.#given : undefined);
    this.#follow(saved);
    // Whoever has left the form sees what became of it.
    if (this.page.signal.aborted) EventBus.emit('reload_meeting_data');
    return reply;
  }

  /** The device's calendar follows what was saved. */
  #follow(order: OrderModel) {
    const { reserve_id = '', theme = '', confid = '' } = order;
    const times = timesOf(order);
    const before = this.#given.reserve_id;
    if (before && before !== reserve_id) void removeFromCalendar(before);
    if (this.isSaveCalendar.value && times) void putInCalendar(reserve_id, { theme, confid, ...times });
    else void removeFromCalendar(reserve_id);
  }
}
