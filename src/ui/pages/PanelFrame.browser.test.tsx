import { render } from 'preact';
import { expect, test } from 'vitest';
import { PanelFrame } from './PanelFrame';

test('a sheet that has closed and is told late that it was scrolled does nothing', () => {
  const root = document.body.appendChild(document.createElement('div'));
  render(
    <PanelFrame page={{ close() {} }} title="更多" fits="half">
      {null}
    </PanelFrame>,
    root,
  );
  const sheet = root.firstElementChild as Element;
  render(null, root);
  const failures: unknown[] = [];
  const note = (event: ErrorEvent) => failures.push(event.message);
  window.addEventListener('error', note);
  sheet.dispatchEvent(new Event('scroll'));
  window.removeEventListener('error', note);
  expect(failures).toEqual([]);
  root.remove();
});
