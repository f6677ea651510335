import { computed, signal } from '@preact/signals';
import { updateSession } from '../../api/account';
import type { CreateMeetModel } from '../../api/records/meeting';
import { httpGetOrderMeetList, httpGetRunningMeeting, isPlanned } from '../../api/reservations';
import { clock } from '../../core/clock';
import { isCurrentDay } from '../../core/dates';
import { EventBus } from '../../core/EventBus';
import { Attempts, atEnd, ifWanted, whenever } from '../../core/lifetime';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { PagedList } from '../../core/PagedList';
import { joinQuietly } from '../joining/ways';
import { byDay, forgetPastOrders } from './orders';
import { openPushChannel } from './startHome';

/** Only those in a meeting are told that it has started or ended: the others ask. */
const RUNNING_PERIOD = 60_000;
/** What is planned waits no longer for what runs. */
const PATIENCE = 2000;

const idsOf = (meetings: readonly CreateMeetModel[]) => meetings.map(({ uuid }) => uuid).join();

/** What runs and what comes next for who is signed in. */
export class MeetingHomeViewModel {
  /** Stands above the others, which wait for it: undefined until it has come or failed, or takes too long. */
  readonly runningMeetingList = signal<readonly CreateMeetModel[] | undefined>(undefined);
  readonly orders = new PagedList({
    load: httpGetOrderMeetList,
    rowsOf: ({ data }) => data?.flatMap(({ list = [] }) => list),
    pagesOf: ({ page }) => page?.page_count,
    keyOf: ({ reserve_id, uuid }) => reserve_id || uuid,
  });
  readonly orderDateList = computed(() => byDay(this.orders.rows.value.filter(isPlanned)));
  readonly isShowPrompt = signal(true);
  readonly #looks: Attempts;
  #loadedAt = new Date(0);

  constructor(private readonly life: AbortSignal) {
    this.#looks = new Attempts(life);
  }

  /** Loads anew whenever the page comes in sight, and every minute looks what runs. */
  follow() {
    const isSeen = computed(() => navigation.current.value === '/bottomTabbar' && isNetworkAvailable.value);
    const ifSeen = (look: () => Promise<unknown>) => () => void (isSeen.value && look());
    atEnd(this.life, whenever(isSeen, this.reload));
    EventBus.on('resumed', ifSeen(this.reload), this.life);
    EventBus.on('reload_meeting_data', ifSeen(this.reload), this.life);
    clock.every(RUNNING_PERIOD, ifSeen(this.#lookAgain), this.life);
    clock.after(
      PATIENCE,
      () => {
        this.runningMeetingList.value ??= [];
      },
      this.life,
    );
  }

  readonly closePrompt = () => {
    this.isShowPrompt.value = false;
  };

  /** Answers `false` when it failed. */
  readonly reload = async () => {
    forgetPastOrders();
    await updateSession();
    const [loaded] = await Promise.all([this.orders.reload(), this.#loadRunning()]);
    if (loaded) this.#loadedAt = new Date(clock.now());
    return loaded;
  };

  /** Joins a running meeting; one that can't be joined may have ended. */
  readonly join = async ({ confid, password }: CreateMeetModel) => {
    if (!(await joinQuietly(confid, password, this.life))) await this.#lookAgain();
  };

  /**
   * A meeting that has started or ended stands among the scheduled ones too. These may not have come yet, or be
   * yesterday's: a TV shows this page for days.
   */
  readonly #lookAgain = async () => {
    if (!isCurrentDay(this.#loadedAt)) await this.reload();
    else if (await this.#loadRunning()) await this.orders.reload();
  };

  /** Answers whether others run than before. */
  async #loadRunning(): Promise<boolean> {
    const running = await ifWanted(this.#looks.next(), httpGetRunningMeeting());
    if (!running) return false;
    const { value: before = [] } = this.runningMeetingList;
    this.runningMeetingList.value = running.ok ? running.value : before;
    if (running.ok) openPushChannel();
    return idsOf(this.runningMeetingList.value) !== idsOf(before);
  }
}
