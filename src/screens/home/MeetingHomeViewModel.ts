import { computed, effect, signal, untracked } from '@preact/signals';
import { httpGetAccInfo, updateSession } from '../../api/account';
import type { CreateMeetModel } from '../../api/records/meeting';
import { isObject } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';
import { httpGetOrderMeetList, httpGetRunningMeeting } from '../../api/reservations';
import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { Attempts, atEnd, ifWanted } from '../../core/lifetime';
import { readJson } from '../../core/localLists';
import { navigation } from '../../core/navigation';
import { isNetworkAvailable } from '../../core/network';
import { session, sessionExpired } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { joinQuietly } from './invitations';
import { byDay, forgetPastOrders } from './orders';

/** Meetings start and end without a word to who is not in them. */
const RUNNING_PERIOD = 60_000;

/** What runs and what comes next for who is signed in. */
export class MeetingHomeViewModel {
  readonly runningMeetingList = signal<readonly CreateMeetModel[]>([]);
  /** The scheduled meetings as far as they were loaded; nothing before the first answer. */
  readonly #orders = signal<readonly OrderModel[]>();
  readonly isLoaded = computed(() => this.#orders.value !== undefined);
  readonly orderDateList = computed(() => byDay(this.#orders.value ?? []));
  readonly hasMore = signal(false);
  readonly isShowPrompt = signal(true);
  #pageIndex = 0;
  readonly #loads: Attempts;
  readonly #isOnTop = computed(() => navigation.current.value === '/bottomTabbar');

  constructor(private readonly life: AbortSignal) {
    this.#loads = new Attempts(life);
    userDefault.isInBackground.value = false;
  }

  async start() {
    if (session.isPushTokenExpired) {
      session.isPushTokenExpired = false;
      return sessionExpired();
    }
    openKeptInvitation();
    this.#follow(() => isNetworkAvailable.value && void openPushChannel());
    EventBus.on('resumed', openPushChannel, this.life);
    await updateSession();
    void httpGetAccInfo();
    this.#follow(() => this.#isOnTop.value && void untracked(this.reload));
    for (const event of ['resumed', 'leaveMeet', 'reload_meeting_data'] as const)
      EventBus.on(event, this.reload, this.life);
    clock.every(RUNNING_PERIOD, () => this.#isOnTop.value && void this.#loadRunning(), this.life);
  }

  readonly closePrompt = () => {
    this.isShowPrompt.value = false;
  };

  readonly reload = async () => {
    forgetPastOrders();
    await Promise.all([this.#loadRunning(), this.#loadOrders(1)]);
  };

  readonly nextPage = () => this.#loadOrders(this.#pageIndex + 1);

  /** Joins a running meeting; one that can't be joined may have ended. */
  readonly join = async ({ confid, password }: CreateMeetModel) => {
    if (!(await joinQuietly(confid, password))) await this.#loadRunning();
  };

  async #loadRunning() {
    const running = await ifWanted(this.life, httpGetRunningMeeting());
    if (running?.ok) this.runningMeetingList.value = running.value;
  }

  async #loadOrders(index: number) {
    const page = await ifWanted(this.#loads.next(), httpGetOrderMeetList(index));
    if (page && !page.ok) this.#orders.value ??= [];
    if (!page?.ok) return;
    const orders = (page.value.data ?? []).flatMap(({ list = [] }) => list);
    this.#orders.value = index === 1 ? orders : [...(this.#orders.value ?? []), ...orders];
    this.#pageIndex = index;
    this.hasMore.value = orders.length > 0;
  }

  #follow(run: () => unknown) {
    atEnd(
      this.life,
      effect(() => void run()),
    );
  }
}

/** An invitation that was pushed before there was a home page. */
function openKeptInvitation() {
  const kept = readJson(userDefault.notificationData.value);
  userDefault.notificationData.value = '';
  if (isObject(kept)) void navigation.open('/InvitedJoinMeeting', kept);
}

async function openPushChannel() {
  const { webSocketManager } = await import('../../meeting/push/WebSocketManager').catch(() => ({
    webSocketManager: undefined,
  }));
  webSocketManager?.openSocket();
}
