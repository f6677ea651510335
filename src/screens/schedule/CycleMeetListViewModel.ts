import { computed } from '@preact/signals';
import { remainingText, ruleText } from '../../api/records/recurrenceText';
import type { OrderModel } from '../../api/records/reservation';
import { onAbort, whileTrue } from '../../core/abortSignals';
import { formatToNormal4, fromWire } from '../../core/dates';
import { EventBus } from '../../core/EventBus';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import { navigation, type Page } from '../../core/navigation';
import { showActionSheet } from '../../ui/overlays/actionSheet';
import { request } from '../request';
import { deleteCycleMeeting } from './cancelling';
import { loadLatest, updatedSeries } from './latest';
import { meetingsOfSeries, nextOfSeries } from './planned';

/** Consecutive meetings in one month. */
export interface Month {
  title: string;
  /** The year, shown beside the title. */
  note: string;
  key: string;
  items: OrderModel[];
}

/** Groups meetings by month, in the order of the service. A month that appears twice in the list has two groups. */
export function groupByMonth(orders: readonly OrderModel[]): Month[] {
  const months: Month[] = [];
  for (const order of orders) {
    const start = fromWire(order.start_time);
    const title = start ? `${start.getMonth() + 1}月` : '';
    const note = start ? `${start.getFullYear()}年` : '';
    const last = months[months.length - 1];
    if (last?.title === title && last.note === note) last.items.push(order);
    else months.push({ title, note, key: order.reserve_id ?? title, items: [order] });
  }
  return months;
}

/** Describes a series, for example 每周周三一场，结束于2024年06月26日 剩余8场. */
export function headerTitle(series: OrderModel): string {
  const end = fromWire(series.cycle_end);
  const rest = [end && `结束于${formatToNormal4(end)}`, remainingText(series)].filter(Boolean).join(' ');
  return [ruleText(series), rest].filter(Boolean).join('，');
}

/** The list of the remaining meetings of a series. */
export class CycleMeetListViewModel {
  readonly meetings;
  readonly months = computed(() => groupByMonth(this.meetings.rows.value));
  readonly series = computed(() => updatedSeries(this.page.args, nextOfSeries(this.meetings)));
  readonly #edit;

  constructor(private readonly page: Page<'/CycleMeetList'>) {
    const { cycle_id } = page.args ?? {};
    const meetings = meetingsOfSeries(cycle_id, page.signal);
    this.meetings = meetings;
    this.#edit = request(
      page,
      () => loadLatest(this.series.value, true),
      (orderModel) => navigation.open('/CreatOrderMeeting', { orderModel, canCycle: true }),
    );
    const isOver = computed(() => !cycle_id || (meetings.page.value > 0 && !meetings.rows.value.length));
    onAbort(page.signal, whileTrue(isOver, this.#goHome));
    const { page: loadedPages, hasMore, loading, failure } = meetings;
    // the next meeting may be on a later page
    const isNextMissing = computed(() => {
      const canLoadMore = loadedPages.value > 0 && hasMore.value && !loading.value && !failure.value;
      return canLoadMore && !nextOfSeries(meetings);
    });
    onAbort(
      page.signal,
      whileTrue(isNextMissing, () => void meetings.nextPage()),
    );
    EventBus.on('reload_meeting_data', () => void meetings.refresh(), page.signal);
    void meetings.reload();
  }

  /** Returns to the home page, because the series has no meetings left. */
  readonly #goHome = () => this.page.backTo('/bottomTabbar');

  readonly show = async (order: OrderModel) => {
    await navigation.open('/OrderMeetingDetails', { orderModel: order, needHiddenTop: true });
    if (!this.page.signal.aborted) await this.meetings.refresh();
  };

  readonly showMore = () =>
    showActionSheet('选择操作', [
      { title: '修改本轮周期会议', color: 'var(--kblue)', run: () => this.#edit() },
      { title: '取消本轮周期会议', run: this.#cancel },
    ]);

  readonly #cancel = ignoreWhileBusy(async () => {
    if (await deleteCycleMeeting(this.series.value)) this.#goHome();
  });
}
