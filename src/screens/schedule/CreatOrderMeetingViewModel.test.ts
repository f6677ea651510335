import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../../tests/support/client';
import type { OrderModel } from '../../api/records/reservation';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { type ArgsOf, Page } from '../../core/navigation';
import { session } from '../../core/session';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
import { CreatOrderMeetingViewModel } from './CreatOrderMeetingViewModel';

beforeEach(() => {
  userDefault.open(memoryStore());
  userDefault.saveLoginInfo({ id: 7, username: '张三', meetingid: '600' });
  new TestTime(Date.parse('2026-03-04T10:20:30+08:00'));
});
afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

const modelOf = (args?: ArgsOf<'/CreatOrderMeeting'>) =>
  new CreatOrderMeetingViewModel(new Page('/CreatOrderMeeting', args));
const edit = (orderModel: OrderModel, canCycle = true) => modelOf({ orderModel, canCycle });

test('a new meeting lasts 30 minutes and has the personal meeting number', () => {
  expect(modelOf().order.value).toMatchObject({
    operator: '7',
    theme: '张三的会议',
    start_time: '2026-03-04 11:05:30',
    duration: 1800,
    password: '',
    confid: '600',
    timezone: 'Asia/Shanghai',
    cycle_type: 0,
    cycle_info: undefined,
    settings: { is_allow_join_before_host: 1, is_enable_waiting_room: 0, water_mark_mode: 0 },
  });
});

const given: OrderModel = {
  reserve_id: 'R1',
  theme: '周会',
  start_time: '2026-03-04 15:00:00', // a Wednesday
  duration: 5430,
  password: '8866',
  confid: '12345678',
  cycle_id: 'C1',
  cycle_type: 5,
  cycle_info: { cycle_custom_type: 2, cycle_interval: 1, cycle_custom_options: [3, 5], cycle_end: [0, 1e9] },
};
type Model = CreatOrderMeetingViewModel;

test.each<[string, (model: Model) => void, OrderModel]>([
  ['unchanged, in whole minutes', () => {}, { ...given, duration: 5400 }],
  ['with its previous theme if the field is empty', (model) => (model.theme.value = '  '), { theme: '周会' }],
  ['without a password', (model) => (model.password.isOn.value = false), { password: '' }],
  [
    'with the personal number if the random number is off',
    (model) => (model.isRandomMeetingId.value = false),
    { confid: '600' },
  ],
  [
    'at another time of day',
    (model) => (model.start.value = new Date('2026-03-04T16:00:00+08:00')),
    { start_time: '2026-03-04 16:00:00', cycle_info: given.cycle_info },
  ],
  [
    'on another weekday',
    (model) => (model.start.value = new Date('2026-03-05T15:00:00+08:00')),
    { cycle_info: { ...given.cycle_info, cycle_custom_options: [5, 4], cycle_end: [0, 1e9 + 86_400] } },
  ],
])('a changed series is sent %s', (_, change, expected) => {
  const model = edit(given);
  change(model);
  expect(model.order.value).toMatchObject(expected);
  expect(given.theme).toBe('周会');
});

test('a meeting that is changed alone leaves its series', () => {
  expect(edit(given, false).order.value).toMatchObject({ reserve_id: 'R1', cycle_id: '' });
});

test('shows the changes again after the sign-in has expired, also that no password is wanted', () => {
  const model = edit(given);
  model.password.isOn.value = false;
  model.theme.value = '例会';
  session.signOut();
  userDefault.saveLoginInfo({ id: 7 });
  expect(edit(given).order.value).toMatchObject({ theme: '例会', password: '' });
});

test('saves nothing if the user discards the changes while the latest version is loading', async () => {
  AppConfig.api = 'http://localhost';
  const page = new Page('/CreatOrderMeeting', { orderModel: given, canCycle: true });
  const closing = new AbortController();
  const fetch = vi.fn(async () => {
    closing.abort();
    return new Response('{"result":0}');
  });
  vi.stubGlobal('fetch', fetch);
  await new CreatOrderMeetingViewModel(Object.assign(page, { signal: closing.signal })).save();
  expect(fetch).not.toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ method: 'PUT' }));
});
