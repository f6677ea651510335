import { expect, test, vi } from 'vitest';
import { signIn } from '../../service/requests/accounts';
import type { Variant } from '../../service/variants';
import { CycleType } from '../../src/api/records/recurrence';
import type { OrderModel } from '../../src/api/records/reservation';
import { httpCreateOrderMeeting } from '../../src/api/reservations';
import { AppConfig } from '../../src/core/AppConfig';
import { navigation, type Page } from '../../src/core/navigation';
import { session } from '../../src/core/session';
import { userDefault } from '../../src/core/UserDefault';
import { webSocketManager } from '../../src/meeting/push/WebSocketManager';
import { MeetingHomeViewModel } from '../../src/screens/home/MeetingHomeViewModel';
import { CreatOrderMeetingViewModel } from '../../src/screens/schedule/CreatOrderMeetingViewModel';
import { OrderMeetingDetailsViewModel } from '../../src/screens/schedule/OrderMeetingDetailsViewModel';
import * as alert from '../../src/ui/overlays/Alert';
import * as actionSheet from '../../src/ui/overlays/actionSheet';
import * as alerts from '../../src/ui/overlays/alerts';
import { memoryStore } from '../support/client';
import { FaultyService } from './FaultyService';
import { Network } from './Network';
import { SeededRandom, seedGlobalRandom } from './SeededRandom';
import { SimulatedTime } from './SimulatedTime';
import { SimulationLog } from './SimulationLog';

/** `PLANS=5000,300` runs 300 sequences with the seeds from 5000 on. */
const [FIRST_SEED = 1, COUNT = 1] = (process.env.PLANS ?? '1,40').split(',').map(Number);
const ACTIONS = 12;
const VARIANTS: Variant[] = ['reversedSeries', 'reusedReserveId', 'newReserveId', 'sparseRecords'];
/** What happens to a request, in percent. */
const FAULTS = { 'not sent': 12, 'response lost': 15, busy: 8 };

const PAGES = ['/bottomTabbar', '/OrderMeetingDetails', '/CreatOrderMeeting'];
navigation.use(PAGES.map((name) => ({ name, load: async () => ({ default: () => null }) })));

type Plan = Pick<OrderModel, 'theme' | 'start_time'>;
const themeOf = ({ theme }: Plan) => theme;
const sorted = (plans: readonly Plan[]) =>
  plans.map(({ theme, start_time }) => `${start_time} ${theme}`).sort();

/** Signs the user in to a service with two series. Requests fail while `isFaulty` returns true. */
async function signInToService(
  seed: number,
  time: SimulatedTime,
  log: SimulationLog,
  isFaulty: () => boolean,
) {
  const random = new SeededRandom(seed, 'service');
  const variants = new Set(VARIANTS.filter(() => random.below(2)));
  log.write(`seed ${seed}, ${[...variants]}`);
  const service = new FaultyService(seed, time, log, { peerTimeoutMs: 0, variants });
  const send = service.fetchOf('', new Network(time, random));
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    const fault = isFaulty() ? random.pickWeighted(FAULTS) : undefined;
    log.write(`  ${request.method} ${new URL(url).pathname} ${fault ?? ''}`);
    if (fault === 'busy') return new Response('{"result":500,"msg":"系统繁忙"}');
    const response = fault !== 'not sent' && (await send(url, request));
    if (fault) throw new TypeError(fault);
    return response;
  });

  AppConfig.api = service.server.url;
  session.signOut();
  userDefault.open(memoryStore());
  const { store } = service.server;
  userDefault.saveLoginInfo(signIn(service.server, store.users.get(100_012)!));
  store.reservations.clear();
  for (const theme of ['站会', '例会']) {
    const daily = { cycle_type: CycleType.daily, cycle_info: { cycle_end: [1, 3 + random.below(12)] } };
    void httpCreateOrderMeeting({ theme, start_time: '2027-01-05 09:00:00', duration: 1800, ...daily });
  }
  await time.advance(1000);
  return store;
}

/** Simulates a user who schedules, changes and cancels meetings, and presses the button again after each failure. */
async function simulate(seed: number) {
  seedGlobalRandom(seed);
  const random = new SeededRandom(seed, 'user');
  const time = new SimulatedTime(Date.parse('2027-01-04T10:00:00+08:00'));
  const log = new SimulationLog(time, new Set());
  let isFaulty = false;
  const { reservations } = await signInToService(seed, time, log, () => isFaulty);
  const check = (actual: unknown) => expect(actual, log.lines.join('\n'));
  const press = async (page: Page, button: () => unknown) => {
    for (let presses = 0; navigation.pages.value.at(-1) === page; presses++) {
      check(presses).toBeLessThan(10);
      isFaulty = presses < 5;
      void button();
      await time.advance(3000);
    }
    isFaulty = false;
  };

  const closing = new AbortController();
  navigation.replaceAll('/bottomTabbar');
  const home = new MeetingHomeViewModel(closing.signal);
  home.startReloading();
  /** What the user wants to have. The meetings of a series have the same theme, all others have different ones. */
  let wanted: Plan[] = [...reservations.values()];

  for (let action = 0; action < ACTIONS; action++) {
    await time.advance(10_000); // the home page repeats a failed request after 3 s
    const { value: shown } = home.orders.rows;
    check(sorted([...reservations.values()])).toEqual(sorted(wanted));
    check(shown.map(themeOf).sort()).toEqual([...new Set(wanted.map(themeOf))].sort());

    const theme = `会议${action}`;
    const order = random.pick([undefined, ...shown]);
    const isCancelled = order !== undefined && random.below(2) === 0;
    const isSeries = Boolean(order?.cycle_id) && random.below(2) === 0;
    log.write(`${order?.theme}: ${isCancelled ? 'cancel' : theme} ${isSeries ? 'series' : ''}`);
    if (order) {
      const page = navigation.push('/OrderMeetingDetails', { orderModel: order });
      const details = new OrderMeetingDetailsViewModel(page);
      const change = isSeries ? '修改本轮周期会议' : '修改本场会议';
      const titles = isCancelled ? ['取消会议', '删除'] : [change, '编辑'];
      vi.spyOn(actionSheet, 'showActionSheet').mockImplementation(async (_, actions) =>
        actions.find(({ title }) => titles.includes(title))?.run(),
      );
      vi.spyOn(alert, 'openAlert').mockResolvedValue(isSeries ? 'all' : 'one');
      await press(page as Page, () => details.showMore(undefined as never));
    } else navigation.push('/CreatOrderMeeting');
    if (!isCancelled) {
      const page = navigation.pages.value.at(-1) as Page<'/CreatOrderMeeting'>;
      const form = new CreatOrderMeetingViewModel(page);
      form.theme.value = theme;
      await press(page as Page, form.save);
      if (!order) wanted.push(form.order.value);
    }
    navigation.popUntil('/bottomTabbar');
    wanted = wanted.flatMap((plan) => {
      const isChosen = plan.theme === order?.theme && (isSeries || plan.start_time === order?.start_time);
      if (!isChosen) return plan;
      return isCancelled ? [] : { ...plan, theme };
    });
  }
  closing.abort();
}

test('the service has what the user has scheduled, changed and cancelled while requests failed', async () => {
  vi.spyOn(webSocketManager, 'openSocket').mockImplementation(() => {});
  vi.spyOn(alerts, 'showAlert').mockResolvedValue(true);
  for (let seed = FIRST_SEED; seed < FIRST_SEED + COUNT; seed++) await simulate(seed);
});
