import { computed, signal } from '@preact/signals';
import { loadProfile } from '../../api/account';
import type { CreateMeetModel } from '../../api/records/meeting';
import { updateSession } from '../../api/renewal';
import { httpGetRunningMeeting } from '../../api/reservations';
import { Attempts, onAbort, unlessAborted, whileTrue } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { joinMuted } from '../joining/waysToJoin';
import { plannedMeetings } from '../schedule/planned';
import { groupByDay, removePastOrders } from './orders';
import { openPushChannel } from './startHome';

/**
 * How often the lists are reloaded, because outside a meeting there are no push messages about meetings that start, end
 * or are scheduled on another device.
 */
const RELOAD_INTERVAL_MS = 60_000;
/** The delay before a failed request is repeated. It doubles each time. */
const RETRY_DELAY_MS = 3000;
/** After this time, the scheduled meetings are shown without the running ones. */
const RUNNING_TIMEOUT_MS = 2000;

/** The user's running and scheduled meetings. */
export class MeetingHomeViewModel {
  /**
   * `undefined` until the request has finished or takes too long. Until then, the scheduled meetings are hidden, too,
   * because this list would push them down.
   */
  readonly runningMeetingList = signal<readonly CreateMeetModel[] | undefined>(undefined);
  readonly orders;
  readonly orderDateList = computed(() => groupByDay(this.orders.rows.value));
  readonly isShowPrompt = signal(true);
  /** Whether one of the lists couldn't be loaded the last time. */
  readonly #hasFailed = signal(false);
  readonly #attempts: Attempts;

  constructor(private readonly abortSignal: AbortSignal) {
    this.#attempts = new Attempts(abortSignal);
    this.orders = plannedMeetings(abortSignal);
  }

  /** Reloads the lists whenever the page becomes visible or the network returns, and every minute. */
  startReloading() {
    const isVisible = computed(() => navigation.current.value === '/bottomTabbar');
    const isReady = computed(() => isVisible.value && isNetworkAvailable.value);
    const ifVisible = (load: () => Promise<unknown>) => () => void (isVisible.value && load());
    onAbort(this.abortSignal, whileTrue(isReady, this.reload));
    EventBus.on('resumed', ifVisible(this.reload), this.abortSignal);
    EventBus.on('reload_meeting_data', ifVisible(this.#refresh), this.abortSignal);
    clock.every(RELOAD_INTERVAL_MS, ifVisible(this.#refresh), this.abortSignal);
    const isIncomplete = computed(() => {
      const { loading, page } = this.orders;
      return isVisible.value && (this.#hasFailed.value || !(page.value || loading.value));
    });
    onAbort(this.abortSignal, whileTrue(isIncomplete, this.#retry));
    clock.after(
      RUNNING_TIMEOUT_MS,
      () => {
        this.runningMeetingList.value ??= [];
      },
      this.abortSignal,
    );
  }

  readonly closePrompt = () => {
    this.isShowPrompt.value = false;
  };

  /** Reloads the lists, and the profile, which another device may have changed. Returns false if the lists can't be loaded. */
  readonly reload = async () => {
    const isLoaded = await this.#load(this.orders.reload);
    void loadProfile();
    return isLoaded;
  };

  /** Joins a running meeting. If that fails, it may have ended, so the lists are reloaded. */
  readonly join = async ({ confid, password }: CreateMeetModel) => {
    if (!(await joinMuted(confid, password, this.abortSignal))) await this.#refresh();
  };

  /** Updates the lists without a visible loading state. */
  readonly #refresh = () => this.#load(this.orders.refresh);

  readonly #retry = async (meanwhile: AbortSignal) => {
    for (
      let delay = RETRY_DELAY_MS;
      delay < RELOAD_INTERVAL_MS && (await clock.sleep(delay, meanwhile));
      delay *= 2
    )
      await this.#refresh();
  };

  async #load(loadOrders: () => Promise<boolean | undefined>) {
    removePastOrders();
    await updateSession();
    const loaded = await Promise.all([loadOrders(), this.#loadRunning()]);
    this.#hasFailed.value = loaded.includes(false);
    return loaded[0];
  }

  async #loadRunning() {
    const running = await unlessAborted(this.#attempts.next(), httpGetRunningMeeting());
    if (!running) return undefined;
    this.runningMeetingList.value = running.ok ? running.value : (this.runningMeetingList.value ?? []);
    if (running.ok) openPushChannel();
    return running.ok;
  }
}
