import { afterEach, expect, test, vi } from 'vitest';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { Page } from '../../core/navigation';
import { DeviceClass, deviceClass } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { hostChannel } from '../../host/channels';
import { PlatformError } from '../../host/HostPort';
import { InputCodePageViewModel } from './InputCodePageViewModel';

afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

test('allows another code after a minute, or at once if sending failed', async () => {
  const time = new TestTime();
  AppConfig.api = 'http://localhost';
  deviceClass.value = DeviceClass.tv;
  const reply = { result: 0 };
  vi.stubGlobal('fetch', async () => ({ status: 200, text: async () => JSON.stringify(reply) }));
  const args = { telKey: '13800000001', typeKey: 'MessageCodeLogin' } as const;
  const page = new Page('/inputCodePage', args);
  const vm = new InputCodePageViewModel(page);
  expect(vm.subTitle.value).toBe('短信验证码将发送至');

  vm.clickGetVCode();
  expect([vm.secondsLeft.value, vm.subTitle.value]).toEqual([60, '短信验证码将发送至']);
  await time.advance(60_000);
  expect(vm.subTitle.value).toBe('短信验证码已发送至');
  expect(vm.secondsLeft.value).toBe(0);
  await time.advance(1000);
  expect(vm.secondsLeft.value).toBeUndefined();

  reply.result = 702504;
  vm.clickGetVCode();
  await time.advance(600);
  expect(vm.secondsLeft.value).toBeUndefined();
  page.close();
  await time.advance(3000);
  expect(time.waiting).toBe(0);
});

test.each([
  ['requests no code if the user closes the captcha', async () => null, []],
  [
    'requests a code without a captcha if that fails to open',
    () => Promise.reject(new PlatformError('unknown', 'show')),
    [''],
  ],
])('%s', async (_, shown, sent) => {
  deviceClass.value = DeviceClass.phone;
  vi.spyOn(hostChannel('captcha'), 'call').mockImplementation(shown);
  const tokens: string[] = [];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    tokens.push(JSON.parse(body).validate);
  });
  const args = { telKey: '13800000001', typeKey: 'MessageCodeLogin' } as const;
  await new InputCodePageViewModel(new Page('/inputCodePage', args)).clickGetVCode();
  expect(tokens).toEqual(sent);
});

test('shows a new captcha if the host app has not responded to the first one after some seconds', async () => {
  const time = new TestTime();
  deviceClass.value = DeviceClass.phone;
  const show = vi.spyOn(hostChannel('captcha'), 'call').mockReturnValue(new Promise(() => {}));
  show.mockClear();
  const args = { telKey: '13800000001', typeKey: 'MessageCodeLogin' } as const;
  const vm = new InputCodePageViewModel(new Page('/inputCodePage', args));
  vm.clickGetVCode();
  vm.clickGetVCode();
  expect(show).toHaveBeenCalledTimes(1);
  await time.advance(3000);
  vm.clickGetVCode();
  expect(show).toHaveBeenCalledTimes(2);
});

test('submits a code once if the button is pressed twice, and keeps the button enabled', async () => {
  const time = new TestTime();
  AppConfig.api = 'http://localhost';
  const fetch = vi.fn(async () => ({ status: 200, text: async () => '{"result":702502}' }));
  vi.stubGlobal('fetch', fetch);
  const args = { telKey: '13800000001', typeKey: 'MessageCodeLogin' } as const;
  const vm = new InputCodePageViewModel(new Page('/inputCodePage', args));
  vm.code.value = '1111';
  vm.clickMainBtnAction();
  vm.clickMainBtnAction();
  expect(vm.mainBtnAble.value).toBe(true);
  await time.advance(600);
  expect([fetch.mock.calls.length, vm.errorStr.value]).toEqual([1, '请输入正确的验证码']);
});
