import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { keepChanges } from './drafts';

test('restores the changed fields of a form after the sign-in has expired, only once and for the same user', () => {
  userDefault.open(memoryStore());
  /** Opens the form with the default values of that moment, and returns what it shows. */
  const open = (userid: string, theme: string, duration: number) => {
    userDefault.userid.value = userid;
    const fields = [signal<unknown>(theme), signal<unknown>({ duration })] as const;
    const page = new AbortController();
    keepChanges(page, 'plan', fields);
    return { fields, close: () => page.abort(), shown: fields.map(({ value }) => value) };
  };
  const first = open('1', '', 30);
  first.fields[0].value = '周会';
  // a new object with the same content isn't a change
  first.fields[1].value = { duration: 30 };
  session.signOut();
  first.close();
  const other = open('2', '', 30);
  expect(other.shown).toEqual(['', { duration: 30 }]);
  other.close();
  const second = open('1', '', 45);
  expect(second.shown).toEqual(['周会', { duration: 45 }]);
  second.close();
  expect(open('1', '', 45).shown).toEqual(['', { duration: 45 }]);
});
