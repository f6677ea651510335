import { signal } from '@preact/signals';
import { render } from 'preact';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { watchScreen } from '../../core/screen';
import { MyTextField } from './MyTextField';
import { MASKS } from './mask';
import '../theme.css';

let root: HTMLElement;
const text = signal('');

beforeAll(() => watchScreen());
beforeEach(() => {
  root = document.body.appendChild(document.createElement('div'));
  text.value = '';
});
afterEach(() => {
  render(null, root);
  root.remove();
});

const input = () => root.querySelector('input') as HTMLInputElement;
const valueWithCaret = () => {
  const { value, selectionStart: at } = input();
  return `${value.slice(0, at as number)}|${value.slice(at as number)}`;
};

test('keeps the caret behind the same digit when the mask adds spaces', async () => {
  render(<MyTextField text={text} hintText="手机号" mask={MASKS.phone} />, root);
  input().focus();
  await userEvent.keyboard('1381234x5678');
  expect(valueWithCaret()).toBe('138 1234 5678|');
  expect(text.value).toBe('13812345678');

  input().setSelectionRange(2, 2);
  await userEvent.keyboard('9');
  expect(valueWithCaret()).toBe('139| 8123 45678');
  await userEvent.keyboard('{Backspace}');
  expect(valueWithCaret()).toBe('13|8 1234 5678');
});

function compose(type: string, value: string, field: HTMLInputElement | HTMLTextAreaElement = input()) {
  field.value = value;
  field.dispatchEvent(
    type === 'input' ? new InputEvent(type, { isComposing: true }) : new CompositionEvent(type),
  );
}

test('reports the text once the input method has finished composing', () => {
  render(<MyTextField text={text} hintText="名称" />, root);
  compose('compositionstart', '');
  compose('input', 'zhang');
  expect([text.value, input().value]).toEqual(['', 'zhang']);
  compose('compositionend', '张');
  expect(text.value).toBe('张');
});

test('reports a visible password while the input method is composing', () => {
  render(<MyTextField text={text} hintText="密码" isPassword="shownAtFirst" />, root);
  compose('compositionstart', '');
  compose('input', 'mima');
  expect([text.value, input().value]).toEqual(['mima', 'mima']);
});

test('reports multi-line text while composing, and keeps the caret when the parent component inserts text', async () => {
  render(<MyTextField text={text} hintText="消息" maxLines={3} />, root);
  const field = root.querySelector('textarea') as HTMLTextAreaElement;
  compose('compositionstart', '', field);
  compose('input', 'ni啊', field);
  expect(text.value).toBe('ni啊');
  text.value = '';
  await expect.poll(() => field.value).toBe('');

  compose('compositionend', '你啊', field);
  field.setSelectionRange(1, 1);
  text.value = '早\n你啊';
  await expect.poll(() => field.value).toBe(text.value);
  expect(field.selectionStart).toBe(3);
});

test('Enter submits a multi-line text if there is an onSubmit, and Shift+Enter starts a new line', async () => {
  const sent: string[] = [];
  render(<MyTextField text={text} hintText="消息" maxLines={3} onSubmit={(all) => sent.push(all)} />, root);
  await userEvent.type(root.querySelector('textarea') as HTMLElement, '一{Shift>}{Enter}{/Shift}二{Enter}');
  expect(sent).toEqual(['一\n二']);
});

test('the clear button empties the field and focuses it', async () => {
  text.value = '张三';
  render(<MyTextField text={text} hintText="名称" isShowClear="always" />, root);
  await userEvent.click(root.querySelector('button') as HTMLElement);
  expect([text.value, document.activeElement]).toEqual(['', input()]);
  expect(getComputedStyle(root.querySelector('button') as HTMLElement).visibility).toBe('hidden');
});

test('a multi-line field grows with its text up to maxLines', async () => {
  render(<MyTextField text={text} hintText="消息" maxLines={3} />, root);
  const field = root.querySelector('textarea') as HTMLElement;
  const heights = [field.clientHeight];
  for (let line = 0; line < 4; line++) {
    await userEvent.type(field, '一{Enter}');
    heights.push(field.clientHeight);
  }
  const [one = 0, two = 0, three = 0, ...more] = heights;
  expect([two > one, three > two, ...more]).toEqual([true, true, three, three]);
  root.style.width = `calc(10 * ${getComputedStyle(field).fontSize} + 1px)`;
  text.value = '一'.repeat(11);
  await expect.poll(() => field.clientHeight).toBe(two);
  text.value = '一'.repeat(10);
  await expect.poll(() => field.clientHeight).toBe(one);
});
