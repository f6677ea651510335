import { computed, signal } from '@preact/signals';
import type { CreateMeetModel } from '../../api/records/meeting';
import { updateSession } from '../../api/renewal';
import { httpGetRunningMeeting } from '../../api/reservations';
import { Attempts, onAbort, unlessAborted, whileTrue } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { joinQuietly } from '../joining/waysToJoin';
import { plannedMeetings } from '../schedule/planned';
import { byDay, forgetPastOrders } from './orders';
import { openPushChannel } from './startHome';

/** Nobody outside a meeting is told what starts or ends, or was planned on another device: they ask. */
const RELOAD_INTERVAL_MS = 60_000;
/** What did not come is asked for so soon, and then later and later. */
const RELOAD_SOON_MS = 3000;
/** What is planned waits no longer for what runs. */
const RUNNING_TIMEOUT_MS = 2000;

/** What runs and what comes next for who is signed in. */
export class MeetingHomeViewModel {
  /** Stands above the others, which wait for it: undefined until it has come or failed, or takes too long. */
  readonly runningMeetingList = signal<readonly CreateMeetModel[] | undefined>(undefined);
  readonly orders;
  readonly orderDateList = computed(() => byDay(this.orders.rows.value));
  readonly isShowPrompt = signal(true);
  readonly #isMissingRunning = signal(false);
  readonly #looks: Attempts;

  constructor(private readonly abortSignal: AbortSignal) {
    this.#looks = new Attempts(abortSignal);
    this.orders = plannedMeetings(abortSignal);
  }

  /** Loads anew whenever the page comes in sight, and looks again every minute. */
  follow() {
    const isSeen = computed(() => navigation.current.value === '/bottomTabbar' && isNetworkAvailable.value);
    const ifSeen = (look: () => Promise<unknown>) => () => void (isSeen.value && look());
    onAbort(this.abortSignal, whileTrue(isSeen, this.reload));
    EventBus.on('resumed', ifSeen(this.reload), this.abortSignal);
    EventBus.on('reload_meeting_data', ifSeen(this.#lookAgain), this.abortSignal);
    clock.every(RELOAD_INTERVAL_MS, ifSeen(this.#lookAgain), this.abortSignal);
    const isMissing = computed(() => {
      const { failure, page } = this.orders;
      return isSeen.value && (this.#isMissingRunning.value || (!!failure.value && !page.value));
    });
    onAbort(this.abortSignal, whileTrue(isMissing, this.#lookSoon));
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

  /** Answers `false` when it failed. */
  readonly reload = () => this.#load(this.orders.reload);

  /** Joins a running meeting; one that can't be joined may have ended. */
  readonly join = async ({ confid, password }: CreateMeetModel) => {
    if (!(await joinQuietly(confid, password, this.abortSignal))) await this.#lookAgain();
  };

  /** What was planned, started or ended elsewhere comes and goes by itself: a TV shows this page for days. */
  readonly #lookAgain = () => this.#load(this.orders.refresh);

  readonly #lookSoon = async (meanwhile: AbortSignal) => {
    for (
      let pause = RELOAD_SOON_MS;
      pause < RELOAD_INTERVAL_MS && (await clock.sleep(pause, meanwhile));
      pause *= 2
    )
      await this.#lookAgain();
  };

  async #load<T>(loadOrders: () => Promise<T>): Promise<T> {
    forgetPastOrders();
    await updateSession();
    const [loaded] = await Promise.all([loadOrders(), this.#loadRunning()]);
    return loaded;
  }

  async #loadRunning() {
    const running = await unlessAborted(this.#looks.next(), httpGetRunningMeeting());
    if (!running) return;
    this.#isMissingRunning.value = !running.ok;
    this.runningMeetingList.value = running.ok ? running.value : (this.runningMeetingList.value ?? []);
    if (running.ok) openPushChannel();
  }
}
