import { signal } from '@preact/signals';
import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { navigation } from '../../core/navigation';
import { watchScreen } from '../../core/screen';
import { Layers } from '../../ui/overlays/Layers';
import { PageStack } from '../../ui/pages/PageStack';
import '../../ui/theme.css';
import recurrence from './recurrence/routes';
import { newLiveOptions } from './webinar/liveOptions';
import webinar from './webinar/routes';

let root: HTMLElement;

beforeEach(() => {
  watchScreen();
  navigation.use([...recurrence, ...webinar]);
  navigation.show('/below', () => null);
  root = document.body.appendChild(document.createElement('div'));
  render(
    <>
      <PageStack />
      <Layers />
    </>,
    root,
  );
});
afterEach(() => {
  render(null, root);
  root.remove();
});

const WEDNESDAY = '2026-03-04 10:00:00';
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const turnWheel = async (wheel: string, keys: string) => {
  (page.getByRole('spinbutton', { name: wheel }).element() as HTMLElement).focus();
  await userEvent.keyboard(keys);
};
const expectText = (text: string) => expect.element(page.getByText(text)).toBeVisible();

test('a custom rule begins with the weekday of the start, and is kept when its page opens again', async () => {
  const result = navigation.openForHost('/SelectCycleType', { cycleType: 3, startTime: WEDNESDAY });
  await expectText('已选择 每周周三');
  await press('自定义');
  await expectText('循环方式：每1天开会');
  navigation.back();
  await expectText('已选择 每周周三');

  await press('自定义');
  await press(/^频率/);
  await turnWheel('单位', '{ArrowDown}');
  for (const day of ['周五', '周一', '周三']) await press(day);
  await expectText('循环方式：每1周的周三、周五、周一开会');
  await press('返回');
  await expectText('已选择 自定义');
  await press(/已配置循环周期$/);
  await expectText('循环方式：每1周的周三、周五、周一开会');
  navigation.back();
  await expectText('已选择 自定义');
  await press('返回');
  const cycleInfo = { cycleInterval: 1, cycleCustomType: 2, cycleCustomOption: [3, 5, 1] };
  expect(await result).toEqual({ cycleType: 5, cycleInfo });
});

test('a monthly rule keeps its weekday when the number of months changes', async () => {
  const cycleInfo = { cycleInterval: 1, cycleCustomType: 4, cycleCustomOption: [6, 5] };
  const result = navigation.openForHost('/CustomCycle', { cycleInfo, startTime: WEDNESDAY });
  await expectText('循环方式：每1月的最后一个周五开会');
  await press(/^频率/);
  await turnWheel('频率', '{ArrowDown}');
  await expectText('循环方式：每2月的最后一个周五开会');
  await press('日期');
  await press('4日');
  await press('15');
  await expectText('循环方式：每2月的4日、15日开会');
  await press('返回');
  expect(await result).toEqual({ cycleInterval: 2, cycleCustomType: 3, cycleCustomOption: [4, 15] });
});

test('selecting a last day or a number of meetings also selects that kind of end', async () => {
  const end = { startTime: WEDNESDAY, defaultEndTime: '2026-03-10 23:59:59', cycleEnd: [1, 5] };
  const result = navigation.openForHost('/CycleEndTime', end);
  await expectText('循环结束于 5次后');
  await press('2026年03月10日');
  await press('31');
  await expectText('循环结束于 2026年03月31日');
  await press('5');
  await turnWheel('次', '{ArrowDown}');
  await expectText('循环结束于 6次后');
  await press('某日');
  await press('返回');
  expect(await result).toEqual([0, new Date('2026-03-31T23:59:59').getTime()]);
});

test('pages that are opened without arguments begin with the current time', async () => {
  void navigation.openForHost('/CustomCycle');
  await expectText('循环方式：每1天开会');
  navigation.back();
  const result = navigation.openForHost('/CycleEndTime');
  await press('返回');
  expect(await result).toEqual([0, new Date().setHours(23, 59, 59, 0)]);
});

test.each([undefined, {}, [0, 'x']])(
  'without a valid end, a series ends on its first day: %j',
  async (cycleEnd) => {
    const result = navigation.openForHost('/CycleEndTime', { startTime: '2099-01-05 10:00:00', cycleEnd });
    await expectText('循环结束于 2099年01月05日');
    await press('返回');
    expect(await result).toEqual([0, new Date('2099-01-05T23:59:59').getTime()]);
  },
);

test('changes the options of a webinar with 完成, and discards them with 取消', async () => {
  const options = signal(newLiveOptions());
  void navigation.open('/LiveMeetOptions', options);
  await expectText('显示实际人数');
  await press('编辑');
  await page.getByLabelText('手机号').click();
  await press('取消');
  await press('放弃');
  await expectText('显示实际人数');
  expect(options.value).toEqual(newLiveOptions());

  await press('编辑');
  for (const field of ['姓名', '单位']) await page.getByLabelText(field).click();
  await press(/^显示人数/);
  await press(/^不显示人数/);
  await press('返回');
  await page.getByPlaceholder('请输入（0-500字）').fill('新品介绍');
  await press('完成');
  await expectText('新品介绍');
  expect(options.value).toEqual({ needFillIn: '', introduction: '新品介绍', hideCount: '1', countType: '0' });
  await expect.element(page.getByText('入会需填')).not.toBeInTheDocument();
});
