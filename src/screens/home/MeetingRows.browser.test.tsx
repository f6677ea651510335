import { render } from 'preact';
import { expect, test } from 'vitest';
import '../../ui/focus/focus.css';
import '../../ui/theme.css';
import { RunningMeetings } from './MeetingRows';

test('ignores a tap on a meeting that has just moved to another place', () => {
  const root = document.body.appendChild(document.createElement('div'));
  const show = (...themes: string[]) =>
    render(
      <RunningMeetings meetings={themes.map((theme) => ({ uuid: theme, theme }))} join={() => {}} />,
      root,
    );
  const isReached = (theme: string) => {
    const row = [...root.querySelectorAll('button')].find(({ textContent }) => textContent.includes(theme))!;
    const { x, y } = row.getBoundingClientRect();
    return row.contains(document.elementFromPoint(x + 5, y + 5));
  };
  const cover = () => root.querySelector('[data-ignores-taps]')!.getAnimations()[0]!;
  show('晨会', '周会');
  cover().finish();
  show('晨会', '周会');
  expect(isReached('周会')).toBe(true);
  show('周会');
  expect(isReached('周会')).toBe(false);
  cover().finish();
  expect(isReached('周会')).toBe(true);
  root.remove();
});
