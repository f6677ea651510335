import { signal } from '@preact/signals';
import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { DeviceClass, deviceClass, watchScreen } from '../../core/screen';
import { Scope } from '../focus/Scope';
import { steerFocus } from '../focus/steerFocus';
import { type Section, SectionList } from './SectionList';
import '../theme.css';

let root: HTMLElement;
const sections = signal<Section<string>[]>([]);
let life: AbortController;
const numbered = (title: string, count: number) => ({
  title,
  items: Array.from({ length: count }, (_, at) => `${title}${at}`),
});

beforeEach(() => {
  deviceClass.value = DeviceClass.tv;
  watchScreen();
  life = new AbortController();
  root = document.body.appendChild(document.createElement('div'));
});
afterEach(() => {
  life.abort();
  render(null, root);
  root.remove();
});

function show() {
  const List = () => (
    <Scope style={{ height: '400px', overflow: 'auto' }}>
      <SectionList
        sections={sections.value}
        keyOf={(name) => name}
        rowHeight={60}
        hasIndexBar
        row={(name) => <button type="button">{name}</button>}
      />
    </Scope>
  );
  render(<List />, root);
  steerFocus(life.signal);
}

test('five thousand rows draw a few, and the focus walks through all of them', async () => {
  sections.value = [numbered('甲', 30), numbered('乙', 4970)];
  show();
  expect(root.querySelectorAll('li').length).toBeLessThan(60);
  for (let step = 0; step < 40; step++) await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('乙10');
  await expect.poll(() => root.querySelector('[aria-current=true]')?.textContent).toBe('乙');
});
