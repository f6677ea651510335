/*
 * Runs a member search in a real page stack, from typing to closing. The sections and the typed
 * text are signals owned by the test, so it can change the members while the panel is open and see
 * what is left of the text afterwards.
 */
import { signal } from '@preact/signals';
import { render } from 'preact';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { navigation } from '../../core/navigation';
import { watchScreen } from '../../core/screen';
import { PageStack } from '../pages/PageStack';
import { MarkedText } from './MarkedText';
import { searchMembers } from './searchMembers';
import '../theme.css';

let root: HTMLElement;
afterEach(() => {
  render(null, root);
  root.remove();
});

test('finds members by a part of their name while the user types, and marks it', async () => {
  watchScreen();
  root = document.body.appendChild(document.createElement('div'));
  render(<PageStack />, root);
  const groups = signal([
    { title: '一组', items: ['张三', '李四'] },
    { title: '二组', items: ['小张', 'Zhang [三]', undefined] },
  ]);
  const text = signal('');
  const open = () =>
    searchMembers({
      title: '参会人',
      text,
      sections: groups,
      nameOf: (name) => name,
      keyOf: (name) => name ?? '',
      rowHeight: 60,
      row: (name = '', mark) => <MarkedText text={name} mark={mark} each />,
    });
  navigation.show('/below', () => null);
  open();
  const field = page.getByPlaceholder('输入参会人名称');
  const found = () => [...root.querySelectorAll('h2, li')].map((line) => line.textContent).join(' ');
  const marked = () => [...root.querySelectorAll('mark')].map((mark) => mark.textContent).join('');

  await field.fill('张');
  await expect.poll(found).toBe('一组 张三 二组 小张');
  // The results follow the members too, without new typing.
  groups.value = groups.value.slice(1);
  await expect.poll(found).toBe('二组 小张');
  // The text is matched literally, so a bracket or a space needs no escaping.
  await field.fill('g [');
  await expect.poll(found).toBe('二组 Zhang [三]');
  expect(marked()).toBe('g [');
  // Matching is case-sensitive, so this doesn't find “Zhang”.
  await field.fill('zhang');
  await expect.element(page.getByText('未搜索到内容')).toBeVisible();

  // Going back keeps the text in the caller's signal for the next search, while cancelling clears
  // it.
  navigation.back();
  open();
  await expect.element(field).toHaveValue('zhang');
  await page.getByText('取消').click();
  expect([text.value, navigation.current.value]).toEqual(['', '/below']);
});
