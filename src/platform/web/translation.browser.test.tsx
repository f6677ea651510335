import { signal } from '@preact/signals';
import { render } from 'preact';
import { expect, test } from 'vitest';
import { followTranslation } from './translation';

/** Replaces texts in the same way as Chromium's translation. */
function translate(element: Element) {
  for (const text of [...element.childNodes]) {
    if (text.nodeType !== Node.TEXT_NODE) continue;
    const translation = document.createElement('font');
    translation.textContent = `[${text.textContent}]`;
    text.before(translation);
    text.remove();
  }
}

test('shows a text that changes after the browser has translated it, and leaves editors alone', async () => {
  const root = document.body.appendChild(document.createElement('div'));
  const host = signal('张三');
  render(<p>主持人：{host}</p>, root);
  followTranslation();
  for (const name of ['李四', '王五']) {
    translate(root.firstElementChild!);
    await Promise.resolve();
    host.value = name;
    await expect.poll(() => root.textContent).toBe(`[主持人：]${name}`);
  }

  root.innerHTML = '<p contenteditable><font size="5">标题</font>正文</p>';
  const text = root.firstElementChild!.lastChild as Text;
  text.remove();
  await Promise.resolve();
  text.data = '';
  await Promise.resolve();
  expect(root.textContent).toBe('标题');
});
