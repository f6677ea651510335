/*
 * Takes a roll call through its whole life: the form at `/SignIn` creates or changes it,
 * `/HistoryMeetSignInList` shows, stops and exports it, and `/SignInDetail` shows one answer. The
 * id with which the form closes is the thread of the first test, which uses it to reopen the form,
 * to add answers and to fill the list. `app.dev` plays the other side, adding answers or setting
 * replies of the service, and has to be called before the step that meets them. Calls from the
 * host load other data into a page that is already open.
 */
import { readFile } from 'node:fs/promises';
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { useApp } from './support/app';
import { readSpreadsheet } from './support/spreadsheets';
import { closed, control, fill, isOn, onPage, open, press, top } from './support/steps';

const app = useApp();

/** The fields of the form. */
const fields = (page: Page) =>
  control(page, /^移除./).evaluateAll((all) => all.map(({ textContent }) => textContent));

/**
 * `evaluate` passes a single argument to the page, so the name and the data travel as a tuple.
 */
const call = (page: Page, method: string, args: object) =>
  page.evaluate(([name, given]) => window.host?.call(name, given), [method, args] as const);
/**
 * Without a host this gives `undefined` instead of 0, so a missing host can't pass for a count.
 */
const callCount = (page: Page, method: string) =>
  page.evaluate((name) => window.host?.calls.filter((one) => one.method === name).length, method);

test('a host creates a roll call with custom fields, watches the answers and stops it', async () => {
  const page = await app.signIn(1, { device: 'pad' });
  const creation = await open(page, '/SignIn', { signinID: '', isLive: '1', confid: '' });
  await press(page, '移除联系方式');
  for (const name of ['部门', '车牌']) {
    await press(page, '添加自定义项目');
    await fill(page, '项目名称', name);
    await press(page, '添加');
  }
  // Three initial fields, less one, plus two make four, and with four the form takes no more.
  expect(await control(page, '添加自定义项目').isDisabled()).toBe(true);
  await press(page, '移除部门');
  // 添加 isn't pressed for this name, yet the saved form is expected to contain it: a name still in
  // the input must be saved too.
  await fill(page, '项目名称', '所属部门');
  await press(page, /^参会范围/);
  await press(page, '全体参会人和观众');
  await press(page, '返回');

  const path = '/khm/v1/signm/';
  const sent: unknown[] = [];
  page.on('request', (request) => request.url().endsWith(path) && sent.push(request));
  // The promise resolves with the route of the first request, which stays unanswered until
  // `continue` below. That keeps the form in its saving state while the test presses 完成 again, and
  // `sent` proves that no second request went out.
  const saving = new Promise<Route>((hold) => void page.route(`**${path}`, hold, { times: 1 }));
  await press(page, '完成');
  await page.getByText('请求中...').click();
  await press(page, '完成');
  await (await saving).continue();
  const signinid = await creation.result;
  expect(sent).toHaveLength(1);

  const changed = await open(page, '/SignIn', String(signinid));
  // 所属部门 comes last because it was added after 车牌, not renamed in the place of 部门.
  await expect.poll(() => fields(page)).toEqual(['姓名', '单位', '车牌', '所属部门']);
  await press(page, '指定签到结束时长');
  await control(page, /^时长.*30分钟/).waitFor();
  await press(page, '移除车牌');
  await press(page, '完成');
  expect(await changed.result).toBe(signinid);
  await open(page, '/SignIn', String(signinid));
  await expect.poll(() => fields(page)).toEqual(['姓名', '单位', '所属部门']);
  await control(page, /^时长.*30分钟/).waitFor();
  await press(page, '取消');

  await app.dev('answers', { people: 3, viewers: 2, signinid });
  await open(page, '/HistoryMeetSignInList');
  const running = { signinid, isLive: '1', signInDidEnd: '0', confid: '10000001' };
  await call(page, 'initSigninMemberList', running);
  // Three people and two viewers are counted together. The answer added next shows up after a
  // refresh, as the sixth.
  await page.getByText('已签到(5)').waitFor();
  await app.dev('answers', { people: 1, signinid });
  await press(page, '刷新');
  await page.getByText('已签到(6)').waitFor();

  await press(page, '停止签到');
  await control(page, '停止签到').waitFor({ state: 'detached' });
  await expect.poll(() => callCount(page, 'signInStopSuccessful')).toBe(1);
  expect(await app.dev('answers', { people: 1, signinid })).toMatchObject({ result: 404 });
  await app.dev('reply', { path: '/khm/v1/signresult', body: { result: 500, msg: '签到服务繁忙' } });
  await call(page, 'initSigninMemberList', running);
  await page.getByText('签到服务繁忙').waitFor();
  // A failed load shows its message but keeps the six answers of the load before it.
  await page.getByText('已签到(6)').waitFor();
  // An empty id stands for no roll call, so the list has to be emptied, unlike after the failure
  // above.
  await call(page, 'initSigninMemberList', { ...running, signinid: '' });
  await page.getByText('暂无人员签到').waitFor();
  await press(page, '返回');
  await closed(page, '/HistoryMeetSignInList');
  expect(await callCount(page, 'signInListBack')).toBe(1);
});

test('saves no roll call that failed to load, and ignores the late response for a previous one', async () => {
  const page = await app.signIn(1);
  const path = '/khm/v1/signm/sample-sign-in';
  await app.dev('reply', { path, body: { result: 500, msg: '签到服务繁忙' } });
  await open(page, '/SignIn', 'sample-sign-in');
  await page.getByText('加载签到失败 签到服务繁忙').waitFor();
  expect(await control(page, '完成').isDisabled()).toBe(true);
  await press(page, '重新加载');
  await expect.poll(() => fields(page)).toEqual(['姓名', '联系方式', '单位']);
  // The sample has the same three fields as a new form, so this switch is what tells the two apart
  // here and at the end.
  expect(await isOn(page, '指定签到结束时长')).toBe(true);

  const late = page.waitForResponse(`**${path}`);
  await app.dev('reply', { path, delay: 300, body: { result: 0, data: { extends: [{ text: '迟到' }] } } });
  await call(page, 'initSignIn', { signinID: 'sample-sign-in', isLive: '0', confid: '' });
  // The second call starts a new form while the response to the first is still held back for 300
  // ms. If the late response were applied, 迟到 would appear among the fields.
  await call(page, 'initSignIn', { signinID: '', isLive: '0', confid: '' });
  // Checking before the late response has fully arrived would prove nothing.
  await (await late).finished();
  await expect.poll(() => fields(page)).toEqual(['姓名', '联系方式', '单位']);
  expect(await isOn(page, '指定签到结束时长')).toBe(false);
});

/** An answer without a user id, as the service sends some of them. */
const person = (second: string, username: string, answers: Record<string, string>) => ({
  username,
  dt_ctime: `2026-03-04 10:00:0${second}`,
  extends: Object.entries(answers).map(([text, value]) => ({ text, value })),
});

test('sorts the answers of a past roll call, and exports them with a column for each field', async () => {
  const page = await app.signIn(1);
  await open(page, '/HistoryMeetSignInList', {
    meetData: { theme: '周会/一', signinid: '7', conftype: '6', duration: '3725' },
    signInData: {
      data: {
        normal_user: [
          person('2', '李四', { 单位: '晨星', 姓名: '李' }),
          person('1', '张三', { 姓名: '张', 手机: '1' }),
        ],
        live_user: [person('3', '王五', {})],
      },
    },
  });
  // The text of a row ends with its time, so the last character of 10:00:02 is 2.
  const seconds = () =>
    top(page)
      .getByRole('listitem')
      .evaluateAll((rows) => rows.map((row) => row.textContent?.slice(-1)));
  await expect.poll(seconds).toEqual(['1', '2', '3']);
  await press(page, '排序');
  await press(page, '最新到最旧');
  // Newest first, but within each group: 2 and 1 are normal users, and 3 stays behind them as a
  // live user although it is the latest.
  await expect.poll(seconds).toEqual(['2', '1', '3']);

  const coming = page.waitForEvent('download');
  await press(page, '导出');
  const file = await coming;
  // The slash in the theme 周会/一 is dropped from the file name, and the id 7 is appended.
  expect(file.suggestedFilename()).toBe('周会一签到名单7.xlsx');
  // The columns follow the first appearance of each field: 单位 and 姓名 from 李四, then 手机 from 张三.
  // Cells without an answer stay empty.
  expect(readSpreadsheet(await readFile(await file.path()))).toEqual([
    ['签到人', '签到时间', '签到详情', '', ''],
    ['', '', '单位', '姓名', '手机'],
    ['李四', '2026-03-04 10:00:02', '晨星', '李', ''],
    ['张三', '2026-03-04 10:00:01', '', '张', '1'],
    ['王五', '2026-03-04 10:00:03', '', '', ''],
  ]);

  await press(page, /李四/);
  await onPage(page, '/SignInDetail');
  // 3725 seconds are 3600 + 120 + 5, hence 1小时2分5秒.
  for (const fact of ['晨星', '1小时2分5秒', '网络研讨会']) await top(page).getByText(fact).waitFor();
});
