import { expect, test } from 'vitest';
import { readSpreadsheet } from '../../tests/support/spreadsheets';
import { spreadsheet } from './spreadsheet';

test('keeps texts unchanged that look like numbers, dates or formulas, and merges header cells', async () => {
  const file = await spreadsheet(
    '名单',
    ['姓名', { text: '详情', columns: 2 }, '单位'],
    [
      ['=1+1', '001', '2024-03-05', ''],
      ['+86', '', '-1', '研发\u0001部'],
    ],
  );
  expect(readSpreadsheet(new Uint8Array(await file.arrayBuffer()))).toEqual([
    ['姓名', '详情', '', '单位'],
    ['=1+1', '001', '2024-03-05', ''],
    ['+86', '', '-1', '研发部'],
  ]);
});
