import type { CellObject } from 'write-excel-file/universal';

/** A text, or one that stands above several columns. */
type Head = string | { text: string; columns: number };

/** Texts stay what they are: no spreadsheet takes one for a number, a date or a formula. */
const cell = (value: string, look?: CellObject): CellObject => ({
  value,
  type: String,
  format: '@',
  align: 'center',
  ...look,
});

const HEAD: CellObject = { fontWeight: 'bold', fontFamily: 'Comic Sans MS', wrap: true };

const headCells = (head: Head) =>
  typeof head === 'string'
    ? [cell(head, HEAD)]
    : [cell(head.text, { ...HEAD, columnSpan: head.columns }), ...Array<null>(head.columns - 1).fill(null)];

/** In characters; those of Chinese are two wide. */
const widthOf = (text = '') => text.replace(/[\u2e80-\uffff]/g, '  ').length;
const WIDEST = 40;

/** A table of texts as a file of a spreadsheet (xlsx), every column as wide as it needs to be. */
export async function spreadsheet(sheet: string, heads: Head[], rows: string[][]): Promise<Blob> {
  const { default: write } = await import('write-excel-file/universal');
  const firstRow = heads.flatMap(headCells);
  const columns = firstRow.map((head, at) => {
    const texts = [head?.columnSpan ? '' : String(head?.value ?? ''), ...rows.map((row) => row[at])];
    return { width: Math.min(WIDEST, texts.reduce((most, text) => Math.max(most, widthOf(text)), 0) + 2) };
  });
  const data = [firstRow, ...rows.map((row) => row.map((text) => cell(text)))];
  return write(data, { sheet, columns }).toBlob();
}
