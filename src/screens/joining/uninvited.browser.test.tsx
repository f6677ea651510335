import { render } from 'preact';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { watchScreen } from '../../core/screen';
import { TestTime } from '../../core/TestTime';
import { manageFocus } from '../../ui/focus/manageFocus';
import { Layers } from '../../ui/overlays/Layers';
import { PageStack } from '../../ui/pages/PageStack';
import '../../ui/theme.css';
import { showInvitePage } from './InvitePage';
import routes from './routes';

watchScreen();
let abortController: AbortController;
afterEach(() => {
  abortController.abort();
  vi.restoreAllMocks();
  clock.use();
  render(null, document.body);
});

const meeting = { theme: '周会', confid: '10000001' };

test.each([
  ['加入会议', () => showInvitePage(meeting, abortController.signal)],
  ['接听', () => navigation.open('/InvitedJoinMeeting', { createuname: '李四', ...meeting })],
])('keys and taps meant for the previous page don’t press or dismiss a new %s button', async (name, open) => {
  abortController = new AbortController();
  const time = new TestTime();
  vi.spyOn(clock, 'pause').mockReturnValue(60_000);
  navigation.use(routes);
  navigation.show('/home', () => (
    <button type="button" data-autofocus>
      首页
    </button>
  ));
  render(
    <>
      <PageStack />
      <Layers />
    </>,
    document.body,
  );
  manageFocus(abortController.signal);
  const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
  await expect.poll(focused).toBe('首页');

  let isOver = false;
  void open().then(() => {
    isOver = true;
  });
  await expect.poll(() => time.advance(100).then(focused)).toBe(name);
  const control = document.activeElement as HTMLElement;
  const pressed = vi.fn();
  control.addEventListener('click', pressed);
  for (let press = 0; press < 6; press++) {
    await userEvent.keyboard('{Enter}');
    await time.advance(250);
  }
  await userEvent.keyboard('{Escape}');
  const scope = control.closest('[data-scope]') as HTMLElement;
  await userEvent.click(scope, { position: { x: 5, y: 5 }, force: true });
  await userEvent.click(control, { force: true });
  expect(pressed).not.toHaveBeenCalled();
  expect([isOver, control.isConnected]).toEqual([false, true]);
});
