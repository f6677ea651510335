import { expect, test } from 'vitest';
import { userDefault } from '../../core/UserDefault';
import { addPublished, latestMinutes, versionOf } from './minutes';

test('shows what this device has published instead of an older record, but not instead of a newer one', () => {
  userDefault.userid.value = 'another user';
  const [first, second, other] = ['一', '二', '三'].map((content) => JSON.stringify({ content })) as [
    string,
    string,
    string,
  ];
  addPublished('7', { summary: second, knownVersions: new Set([first, second].map(versionOf)) });
  const shown = (seqid: string, summary: string) => latestMinutes({ seqid, summary }).summary;
  expect([shown('7', first), shown('7', other), shown('8', first)]).toEqual([second, other, first]);
});
