import type { CellObject } from 'write-excel-file/universal';

/** The header of one column, or of several. */
type Header = string | { text: string; columns: number };

/** The format "@" prevents spreadsheet programs from converting the text to a number, a date or a formula. */
const cell = (value: string, style?: CellObject): CellObject => ({
  value,
  type: String,
  format: '@',
  align: 'center',
  ...style,
});

const HEADER_STYLE: CellObject = { fontWeight: 'bold', fontFamily: 'Comic Sans MS', wrap: true };

const headerCells = (header: Header) =>
  typeof header === 'string'
    ? [cell(header, HEADER_STYLE)]
    : [
        cell(header.text, { ...HEADER_STYLE, columnSpan: header.columns }),
        ...Array<null>(header.columns - 1).fill(null),
      ];

/** Returns the width of a text in characters. Chinese characters count as two. */
const widthOf = (text = '') => text.replace(/[\u2e80-\uffff]/g, '  ').length;
const MAX_WIDTH = 40;

/** Creates an Excel file (xlsx) with one table. The columns are as wide as their content. */
export async function spreadsheet(sheet: string, headers: Header[], rows: string[][]): Promise<Blob> {
  const { default: write } = await import('write-excel-file/universal');
  const firstRow = headers.flatMap(headerCells);
  const columns = firstRow.map((header, index) => {
    const texts = [header?.columnSpan ? '' : String(header?.value ?? ''), ...rows.map((row) => row[index])];
    const width = texts.reduce((widest, text) => Math.max(widest, widthOf(text)), 0);
    return { width: Math.min(MAX_WIDTH, width + 2) };
  });
  const data = [firstRow, ...rows.map((row) => row.map((text) => cell(text)))];
  return write(data, { sheet, columns }).toBlob();
}
