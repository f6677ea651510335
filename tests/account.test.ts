import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp, type Visit } from './support/app';
import {
  closed,
  control,
  fill,
  focused,
  keys,
  moveFocusTo,
  onPage,
  open,
  pages,
  press,
  top,
} from './support/steps';

const app = useApp();
const PASSWORD = 'meeting_1';

/** Opens the application on its first sign-in page, with the privacy terms accepted. */
async function openSignedOut(visit?: Visit): Promise<Page> {
  const page = await app.visit(visit);
  await page.evaluate(() => localStorage.setItem('tarsel..firststartapp', 'false'));
  await page.reload();
  await onPage(page, '/login');
  return page;
}

const newestCode = async (tel: string): Promise<string> => (await app.dev(`sms?utel=${tel}`)).code;

/** Requests a code on the code page and enters it. */
async function verifyNumber(page: Page, tel: string, button: string) {
  const sent = page.waitForResponse((response) => response.url().endsWith('/randomcodes'));
  await press(page, '获取验证码');
  await press(page, '验证');
  await sent;
  await fill(page, '请输入验证码', await newestCode(tel));
  await press(page, button);
}

async function enterPhone(page: Page, tel: string) {
  await fill(page, '请输入手机号/座机号', tel);
  await page.getByRole('checkbox', { name: '我已阅读并同意' }).check();
  await press(page, '下一步');
}

/** Signs in on a page that already has the phone number. */
async function signInWithPassword(page: Page, tel: string) {
  await fill(page, '请输入密码', PASSWORD);
  await press(page, '登录');
  await verifyNumber(page, tel, '完成');
  await onPage(page, '/bottomTabbar');
}

async function setPassword(page: Page, password: string, button: string) {
  await fill(page, '请输入密码', password);
  await fill(page, '确认密码', password);
  await press(page, button);
  await page.getByText('设置密码成功').waitFor();
}

async function openDrawer(page: Page) {
  await page.locator('[data-page="/bottomTabbar"] button').first().click();
  return page.getByLabel('我的');
}

async function signOut(page: Page) {
  await openDrawer(page);
  await press(page, '退出登录');
  await press(page, '退出');
  await onPage(page, '/welcomeLogin');
}

test('signs in with a password and a code, and keeps the input if the service rejects it or the network fails', async () => {
  const page = await openSignedOut();
  await enterPhone(page, '13800000001');
  await fill(page, '请输入密码', 'wrong');
  await press(page, '登录');
  await page.getByText('账号或密码错误').waitFor();
  await fill(page, '请输入密码', PASSWORD);
  await page.context().setOffline(true);
  await press(page, '登录');
  await page.getByText('网络请求出错，请稍后重试').waitFor();
  await page.context().setOffline(false);
  expect(await page.getByPlaceholder('请输入密码').inputValue()).toBe(PASSWORD);
  const requests: Route[] = [];
  await page.route('**/sso/v1/doLogin*', (route) => void requests.push(route));
  await press(page, '登录');
  await page.getByText('请求中...').click();
  await press(page, '登录');
  await page.getByText('请求中...').waitFor();
  expect(requests).toHaveLength(1);
  await requests[0]!.continue();
  await onPage(page, '/inputCodePage');
  await page.unroute('**/sso/v1/doLogin*');

  await press(page, '获取验证码');
  await press(page, '验证');
  await page.getByText('获取验证码成功').waitFor();
  await expect.poll(() => focused(page)).toBe('请输入验证码');
  const code = await newestCode('13800000001');
  const wrong = code === '0000' ? '1111' : '0000';
  await fill(page, '请输入验证码', wrong);
  await press(page, '完成');
  await page.getByText('请输入正确的验证码').waitFor();
  expect(await page.getByPlaceholder('请输入验证码').inputValue()).toBe(wrong);
  await fill(page, '请输入验证码', code);
  await page.getByRole('button', { name: '完成', exact: true }).dblclick();
  await onPage(page, '/bottomTabbar');
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('shows the invitation of a link after the sign-in, although the page was reloaded before', async () => {
  const page = await openSignedOut({ query: { arg: btoa('10000001|') } });
  await enterPhone(page, '13800000002');
  await signInWithPassword(page, '13800000002');
  await page.getByRole('dialog', { name: '会议邀请' }).getByText('会议号码 1000-0001').waitFor();
  expect(await page.evaluate(() => sessionStorage.length)).toBe(0);
});

test('signs in and out in all windows of a browser', async () => {
  const page = await app.visit();
  const other = await app.visit({ context: page.context() });
  await press(page, '同意');
  await onPage(other, '/login');
  await press(page, '立即体验');
  await enterPhone(page, '13800000006');
  await signInWithPassword(page, '13800000006');
  await onPage(other, '/bottomTabbar');
  await signOut(page);
  await onPage(other, '/welcomeLogin');
});

test('keeps what the user edits while the profile is being saved', async () => {
  const page = await app.signIn(5);
  await open(page, '/SetSelfInfo');
  await press(page, /^性别/);
  await press(page, '女');
  const saving = new Promise<Route>((hold) => void page.route('**/auth/users/*', hold));
  await press(page, '完成');
  const request = await saving;
  await page.getByRole('dialog', { name: '请求中...' }).click();
  await press(page, /^部门/);
  await fill(page, '请输入部门名称', '新部门');
  await request.continue();
  const gender = () => page.evaluate(() => localStorage.getItem('tarsel.5.user_gender'));
  await expect.poll(gender).toBe('"2"');
  await press(page, '返回');
  await control(page, /^部门\s*新部门/).waitFor();
});

test('removes all data of the user on signing out, also if the service responds late', async () => {
  const page = await openSignedOut();
  await enterPhone(page, '13800000004');
  await signInWithPassword(page, '13800000004');
  await (await openDrawer(page)).getByText('13800000004').click();
  await page.getByText('公司', { exact: true }).click();
  await page.getByPlaceholder('请输入公司名称').fill('只属于我的公司');
  await press(page, '返回');
  await page.getByText('部门', { exact: true }).click();
  await page.getByPlaceholder('请输入部门名称').fill('研发');
  await press(page, '返回');
  await press(page, '完成');
  await closed(page, '/SetSelfInfo');
  expect(await page.evaluate(() => JSON.stringify(localStorage))).toContain('只属于我的公司');

  const signingOut = new Promise<Route>((hold) => void page.route('**/logout?*', hold));
  await press(page, '退出登录');
  await press(page, '退出');
  await onPage(page, '/welcomeLogin');
  await page.getByText('138 0000 0004').waitFor();
  await press(page, '切换账号');
  await enterPhone(page, '13800000005');
  await signInWithPassword(page, '13800000005');
  // the service responds to the old sign-out only after the new sign-in
  await Promise.all([page.waitForResponse('**/logout?*'), (await signingOut).continue()]);
  await (await openDrawer(page)).getByText('13800000005').waitFor();
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/只属于我的公司|13800000004/);
});

test('sets a password on registering, after forgetting it, and in the settings', async () => {
  const tel = '13900000001';
  const page = await openSignedOut();
  await press(page, '注册');
  await enterPhone(page, tel);
  await verifyNumber(page, tel, '下一步');
  await setPassword(page, 'first_pw1', '下一步');
  await onPage(page, '/bottomTabbar');
  await signOut(page);

  await press(page, '忘记密码');
  await verifyNumber(page, tel, '下一步');
  await onPage(page, '/setPwd');
  await press(page, '返回');
  await onPage(page, '/bottomTabbar');
  await signOut(page);

  await press(page, '忘记密码');
  await verifyNumber(page, tel, '下一步');
  await setPassword(page, 'second_pw2', '下一步');
  await onPage(page, '/bottomTabbar');

  await openDrawer(page);
  await press(page, '系统设置');
  await press(page, '账号与安全');
  await press(page, '修改登录密码');
  await verifyNumber(page, tel, '下一步');
  await setPassword(page, 'third_pw3', '完成');
  await closed(page, '/setPwd');
  await signOut(page);
  await fill(page, '请输入密码', 'third_pw3');
  await press(page, '登录');
  await onPage(page, '/inputCodePage');
  await press(page, '返回');

  await press(page, '注册');
  await enterPhone(page, tel);
  await verifyNumber(page, tel, '下一步');
  await page.getByText('您的手机号已注册，请您登录').waitFor();
  await press(page, '去登录');
  await onPage(page, '/login');
  expect(await top(page).getByPlaceholder('请输入手机号/座机号').inputValue()).toBe('139 0000 0001');
});

test('changes the phone number, and closes the account', async () => {
  const [before, after] = ['13800000006', '13900000006'];
  const page = await app.signIn(6);
  const openSafety = async () => {
    await openDrawer(page);
    await press(page, '系统设置');
    await press(page, '账号与安全');
  };
  await openSafety();
  await page.getByText('更换账号', { exact: true }).click();
  await press(page, '更换');
  await verifyNumber(page, before, '下一步');
  await page.getByText('当前手机号 138 0000 0006').waitFor();
  await fill(page, '请输入手机号/座机号', before);
  await press(page, '下一步');
  await page.getByText('新手机号与当前手机号相同').waitFor();
  await fill(page, '请输入手机号/座机号', after);
  await press(page, '下一步');
  const loseResponse = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await page.route('**/updateutel', loseResponse, { times: 1 });
  await verifyNumber(page, after, '完成');
  await page.getByText('网络请求出错').waitFor();
  await press(page, '完成');
  await page.getByText('更换成功').waitFor();
  await enterPhone(page, after);
  await press(page, '短信登录');
  await verifyNumber(page, after, '登录');
  await onPage(page, '/bottomTabbar');

  await openSafety();
  await press(page, '注销账号');
  await press(page, '注销');
  await press(page, '语音验证码');
  await verifyNumber(page, after, '注销账号');
  await onPage(page, '/login');
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(after);
  await enterPhone(page, after);
  await fill(page, '请输入密码', PASSWORD);
  await press(page, '登录');
  await page.getByText('账号或密码错误').waitFor();
});

test('asks to verify the old phone number again if its verification has expired', async () => {
  const [before, after] = ['13800000010', '13900000010'];
  const page = await app.signIn(10);
  await open(page, '/AccountSafety');
  await page.getByText('更换账号', { exact: true }).click();
  await press(page, '更换');
  await verifyNumber(page, before, '下一步');
  // a new code for the old number ends its verification, as the passing of 10 minutes does
  const body = JSON.stringify({ utel: before, checkvalidate: false });
  const headers = { 'content-type': 'application/json' };
  await fetch(`${app.url}/sso/v1/randomcodes`, { method: 'POST', headers, body });
  await fill(page, '请输入手机号/座机号', after);
  await press(page, '下一步');
  await verifyNumber(page, after, '完成');
  await press(page, '去验证');
  await verifyNumber(page, before, '下一步');
  await fill(page, '请输入手机号/座机号', after);
  await press(page, '下一步');
  await verifyNumber(page, after, '完成');
  await page.getByText('更换成功').waitFor();
});

test('reports a wrong code also if the response has no data', async () => {
  const page = await app.signIn(1);
  await open(page, '/AccountSafety');
  await page.getByText('修改登录密码', { exact: true }).click();
  await fill(page, '请输入验证码', '0000');
  await app.dev('reply', { path: '/sso/v1/auth/randomcodes', body: { result: 0, data: null } });
  await press(page, '下一步');
  await page.getByText('验证码错误请重试').waitFor();
});

test('shows a name that was changed on another device after the next start', async () => {
  const page = await openSignedOut();
  await enterPhone(page, '13800000011');
  await signInWithPassword(page, '13800000011');
  const otherDevice = await Person.signIn(app, 11);
  await otherDevice.call('PUT /sso/v1/auth/users', { username: '新名字' });
  await page.reload();
  await (await openDrawer(page)).getByText('新名字').waitFor();
});

test('reports an expired sign-in once, and opens the sign-in page', async () => {
  const page = await app.signIn(7, { device: 'tv' });
  const drawer = await openDrawer(page);
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('tarsel.7.curren_sessionid')!));
  const headers = { authorization: `Bearer ${token}` };
  await fetch(`${app.url}/sso/v1/auth/users/logout`, { method: 'PUT', headers });
  // requests of the home page are rejected as well, and may have opened the alert already
  await drawer.getByText('账户').evaluate((row) => {
    for (const _ of [1, 2]) row.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  });
  await page.getByRole('alertdialog').getByText('您的账号登录状态已过期，重新登录').waitFor();
  expect(await page.getByRole('alertdialog').count()).toBe(1);
  await press(page, '确定');
  await onPage(page, '/welcomeLogin');
  expect(await page.evaluate(() => localStorage.getItem('tarsel.7.curren_sessionid'))).toBeNull();
});

test('closes an open question when the sign-in expires', async () => {
  const page = await app.signIn(9);
  await openDrawer(page);
  await press(page, '退出登录');
  await page.route('**/cc/v1/reserve/list*', (route) => route.fulfill({ status: 401 }));
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('您的账号登录状态已过期，重新登录').waitFor();
  await press(page, '确定');
  await onPage(page, '/welcomeLogin');
  expect(await page.getByRole('alertdialog').count()).toBe(0);
});

test('a remote control signs in and out', async () => {
  const tel = '13800000008';
  const page = await openSignedOut({ device: 'tv' });
  const type = async (text: string) => {
    await keys(page, 'Enter');
    await page.keyboard.type(text);
  };
  await expect.poll(() => focused(page)).toBe('请输入手机号/座机号');
  await type(tel);
  await keys(page, 'ArrowDown', 'Enter');
  await moveFocusTo(page, 'ArrowDown', '下一步');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('请输入密码');
  await type(PASSWORD);
  await moveFocusTo(page, 'ArrowDown', '登录');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('请输入验证码');
  await moveFocusTo(page, 'ArrowRight', '获取验证码');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('请输入验证码');
  // typed with the number keys of the remote control, without an on-screen keyboard
  await keys(page, ...(await newestCode(tel)), 'Enter');

  await expect.poll(() => focused(page)).toBe('加入会议');
  await keys(page, 'ArrowUp', 'Enter');
  await page.getByLabel('我的').waitFor();
  await moveFocusTo(page, 'ArrowDown', '退出登录');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('退出');
  await keys(page, 'Enter');
  await onPage(page, '/welcomeLogin');
});
