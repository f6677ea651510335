import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useApp } from './support/app';
import { keys, onPage, open, pages, press } from './support/steps';

const app = useApp();

/** Returns how often the application has told the host app that its page was closed. */
const countBacks = (page: Page) =>
  page.evaluate(() => window.host?.calls.filter(({ method }) => method === 'back').length);

test('returns the selected type of a survey, or nothing if the user goes back', async () => {
  const page = await app.signIn(1);
  for (const [name, type] of [
    [/^投票问卷/, ''],
    [/^小测试/, 'exam'],
    ['返回', undefined],
  ] as const) {
    const { result } = await open(page, '/SelectSurveyType');
    await press(page, name);
    expect(await result).toBe(type);
  }
});

test('tells the host app once when a page that it has opened is closed', async () => {
  const page = await app.signIn(1, { device: 'pad' });
  const inMeeting = { showType: 'SurveyShowType.inMeeting', type: 'exam' };
  await open(page, '/SurveyList', inMeeting);
  await page.getByText('考试', { exact: true }).waitFor();
  await press(page, '关闭');
  expect(await countBacks(page)).toBe(1);

  const show = async (name: '/SurveyList' | '/SelectSurveyType', args?: object) => {
    await page.evaluate((given) => void window.host?.call('pushPadPage', given), { name, arguments: args });
    await onPage(page, name);
  };
  await show('/SurveyList', inMeeting);
  await keys(page, 'Escape');
  await expect.poll(() => pages(page)).toEqual(['/bottomTabbar']);
  await expect.poll(() => countBacks(page)).toBe(2);
  await show('/SelectSurveyType');
  expect(await countBacks(page)).toBe(2);
  await press(page, /^小测试/);
  await expect.poll(() => pages(page)).toEqual(['/bottomTabbar']);
  await expect.poll(() => countBacks(page)).toBe(3);
});
