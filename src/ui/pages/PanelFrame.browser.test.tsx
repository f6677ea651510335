import { render } from 'preact';
import { expect, test } from 'vitest';
import { PanelFrame } from './PanelFrame';

test('ignores a scroll event that arrives after the panel has closed', () => {
  const root = document.body.appendChild(document.createElement('div'));
  render(
    <PanelFrame page={{ close() {} }} title="更多" height="half">
      {null}
    </PanelFrame>,
    root,
  );
  const panel = root.firstElementChild as Element;
  render(null, root);
  const errors: unknown[] = [];
  const onError = (event: ErrorEvent) => errors.push(event.message);
  window.addEventListener('error', onError);
  panel.dispatchEvent(new Event('scroll'));
  window.removeEventListener('error', onError);
  expect(errors).toEqual([]);
  root.remove();
});
