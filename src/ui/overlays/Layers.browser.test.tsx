import { render } from 'preact';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { session } from '../../core/session';
import { TestTime } from '../../core/TestTime';
import { showActionSheet } from './actionSheet';
import '../focus/focus.css';
import { notePress } from '../focus/press';
import '../theme.css';
import { showAlert } from './alerts';
import { showBusy, showBusyIfSlow } from './busy';
import { Layers } from './Layers';
import { showNotice } from './notice';
import { showPopMenu } from './popMenu';

let root: HTMLElement;
let time: TestTime;

beforeEach(() => {
  time = new TestTime();
  root = document.body.appendChild(document.createElement('div'));
  render(<Layers />, root);
});
afterEach(() => {
  clock.use();
  render(null, root);
  root.remove();
});

const drawn = () => new Promise((done) => setTimeout(done));
const text = async () => {
  await drawn();
  return root.textContent;
};

test('shows only one busy indicator at a time, and closing it closes nothing else', async () => {
  navigation.show('/below', () => null);
  const page = navigation.show('/page', () => null);
  const first = showBusy('请求中...');
  const second = showBusy('导出中...');
  expect(await text()).toBe('导出中...');
  first();
  expect(await text()).toBe('导出中...');

  navigation.back();
  showAlert({ content: '结束会议？', confirm: '结束' });
  second();
  expect(await text()).toBe('结束会议？结束');
  expect(page.signal.aborted).toBe(false);
  navigation.back();
  expect([await text(), page.signal.aborted]).toEqual(['', false]);

  const cancel = vi.fn();
  showBusy('加入中...', cancel);
  await drawn();
  root.querySelector<HTMLElement>('[aria-busy]')!.click();
  expect([await text(), cancel.mock.calls]).toEqual(['', []]);
});

test('shows no busy indicator for requests of a session that has ended', async () => {
  const stop = vi.fn();
  showBusy('请求中...', stop);
  void showBusyIfSlow(new Promise(() => {}), stop);
  session.signOut(() => {});
  await time.advance(10_000);
  expect(await text()).toBe('');
  expect(stop).not.toHaveBeenCalled();
});

test('an incoming call covers an open page and its dialog until the call ends', async () => {
  navigation.show('/below', () => null);
  const form = navigation.show('/form', () => null);
  const dialog = new AbortController();
  showAlert({ content: '放弃？', confirm: '继续编辑' }, dialog.signal);
  await drawn();
  const isVisible = () => root.querySelector('[role=alertdialog]')?.getClientRects().length === 1;
  expect(isVisible()).toBe(true);
  const call = navigation.show('/call', () => null, { isCall: true });
  await drawn();
  expect(isVisible()).toBe(false);
  navigation.back();
  await drawn();
  expect([call.signal.aborted, form.signal.aborted, isVisible()]).toEqual([true, false, true]);
  form.close();
  await drawn();
  expect(isVisible()).toBe(true);
  dialog.abort();
});

test("an alert returns its result 500 ms after closing, and can't be opened again before", async () => {
  let answer: unknown = 'none yet';
  const question = { content: '加入讨论组', confirm: '加入', cancel: '稍后' };
  showAlert(question).then((given) => {
    answer = given;
  });
  await drawn();
  (root.querySelector('button') as HTMLElement).click();
  expect(await text()).toBe('');
  await time.advance(499);
  expect([answer, await showAlert(question)]).toEqual(['none yet', undefined]);
  await time.advance(1);
  expect(answer).toBe(false);

  const owners = [new AbortController(), new AbortController()];
  for (const owner of owners) {
    showAlert(question, owner.signal);
    expect(await text()).toBe('加入讨论组稍后加入');
    owner.abort();
  }
});

test('a notice stays in front of later alerts and disappears after 2 s', async () => {
  showNotice('操作失败', 'fail');
  showAlert({ content: '重试？', confirm: '重试' });
  expect(await text()).toBe('重试？重试操作失败');
  await time.advance(2000);
  expect(await text()).toBe('重试？重试');
  navigation.back();
});

test('an action sheet closes with the page that opened it', async () => {
  const page = navigation.show('/page', () => null);
  showActionSheet('更换头像', [{ title: '拍照', run: () => expect.unreachable() }]);
  expect(await text()).toBe('更换头像拍照取消');
  page.close();
  expect(await text()).toBe('');
});

test('a menu follows its button when the user rotates the device', async () => {
  showPopMenu(root, [{ title: '导出', run: () => expect.unreachable() }]);
  await drawn();
  root.style.width = '200px';
  window.dispatchEvent(new Event('resize'));
  const menu = root.querySelector('[role=menu] > div') as HTMLElement;
  expect(menu.getBoundingClientRect().right).toBeCloseTo(root.getBoundingClientRect().right, 1);
  navigation.back();
});

test('an alert that appears without a click ignores taps for 400 ms', async () => {
  const button = () => root.querySelector('button')!;
  const isReached = () => {
    const { x, y } = button().getBoundingClientRect();
    return document.elementFromPoint(x + 5, y + 5) === button();
  };
  notePress();
  showAlert({ content: '结束会议？', confirm: '结束' });
  await drawn();
  expect(isReached()).toBe(true);
  button().click();

  await drawn();
  showAlert({ content: '开启麦克风？', confirm: '开启' });
  await drawn();
  const [animation] = root.querySelector('[data-ignores-taps]')!.getAnimations() as [Animation];
  animation.pause();
  animation.currentTime = 399;
  expect(isReached()).toBe(false);
  animation.finish();
  expect(isReached()).toBe(true);
});
