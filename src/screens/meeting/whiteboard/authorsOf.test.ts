import { expect, test } from 'vitest';
import { authorsOf } from './authorsOf';

test.each([
  [{ operation: 'added', memid: 'me' }, ''],
  [{ operation: 'added', memid: 'li' }, ''],
  [{ operation: 'modified', memid: 'li' }, 'li'],
  [{ operation: 'removed', memid: 'me' }, ''],
  [{ operation: 'clear', memid: 'me', memidList: ['me', 'li', null, 'wang'] }, 'li,wang'],
  [{ operation: 'clear', memid: 'li', memidList: ['wang'] }, 'li'],
  [{ memid: 'li' }, ''],
  ['no object', ''],
])('sends the message %j to the members "%s"', (message, authors) => {
  expect(authorsOf(typeof message === 'string' ? message : JSON.stringify(message), 'me').join()).toBe(
    authors,
  );
});
