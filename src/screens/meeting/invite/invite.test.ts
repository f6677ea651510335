import { afterEach, expect, test } from 'vitest';
import { clock } from '../../../core/clock';
import { TestTime } from '../../../core/TestTime';
import { ContactSelectViewModel } from './ContactSelectViewModel';
import { readContacts, sectionsOf } from './contactSections';
import { DialInviteViewModel } from './DialInviteViewModel';
import { isMobile, toDialString } from './mobile';

afterEach(() => clock.use());

test.each([
  ['13800000001', true],
  ['+86 138-0000-0001', true],
  ['１３８ 0000 0001', true],
  ['+1 (415) 555-2671', false],
  ['23800000001', false],
  ['1380000000', false],
  ['1380000000#', false],
])('accepts %s as a mobile number: %s', (typed, can) => expect(isMobile(toDialString(typed))).toBe(can));

test('groups contacts by the first pinyin letter of their names', async () => {
  const names = ['张三', 'alice', '曾国', '', '(家)', '安琪', ' 李四'];
  const contacts = await readContacts(names.map((name) => ({ name, phones: ['+86 138 0000 0001'] })));
  expect(sectionsOf(contacts).map(({ title, items }) => [title, ...items.map(({ name }) => name)])).toEqual([
    ['#', '13800000001', '(家)'],
    ['A', 'alice', '安琪'],
    ['L', ' 李四'],
    ['Z', '张三', '曾国'],
  ]);
});

test('calls a number only once if several contacts have it', async () => {
  const model = new ContactSelectViewModel(new AbortController().signal);
  const phones = ['13800000001', '+86 138 0000 0001', '13800000002'];
  const contacts = await readContacts(phones.map((phone) => ({ name: '张三', phones: [phone] })));
  for (const contact of contacts) model.changeSelectModel(contact);
  expect(model.invitees.map(({ usertel }) => usertel)).toEqual(['13800000001', '13800000002']);
});

test('calls a contact with several numbers at the chosen one', async () => {
  const model = new ContactSelectViewModel(new AbortController().signal);
  const [zhang] = await readContacts([{ name: '张三', phones: ['13800000001', '13800000002'] }]);
  model.pickPhone(zhang!, '13800000002');
  model.changeSelectModel(zhang!);
  expect(model.invitees).toEqual([{ username: '张三', usertel: '13800000002' }]);
});

test('deletes digits while the delete key is held, and stops at its release or the last digit', async () => {
  const time = new TestTime();
  const invitations = { invite5GVolte: () => new Promise<never>(() => {}) };
  const model = new DialInviteViewModel(invitations, new AbortController().signal, () => {});
  model.inputValue.value = '13800';
  model.longPressDelete();
  await time.advance(600);
  model.cancelLongPressDelete();
  model.clickedDelete();
  expect(model.inputValue.value).toBe('138');
  model.longPressDelete();
  await time.advance(800);
  expect(model.inputValue.value).toBe('');
  model.inputValue.value = '1';
  await time.advance(1000);
  expect(model.inputValue.value).toBe('1');
});
