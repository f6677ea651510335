import { strFromU8, unzipSync } from 'fflate';

const texts = (xml: string) => [...xml.matchAll(/<t\b[^>]*>([^<]*)<\/t>/g)].map(([, text = '']) => text);
const columnOf = (cell: string) =>
  [...(/r="([A-Z]+)/.exec(cell)?.[1] ?? '')].reduce((at, letter) => at * 26 + letter.charCodeAt(0) - 64, 0);

/** Returns the texts of the first sheet of an xlsx file. Cells that have no plain text are returned as XML. */
export function readSpreadsheet(file: Uint8Array): string[][] {
  const part = (name: string) => strFromU8(unzipSync(file)[`xl/${name}.xml`] as Uint8Array);
  const shared = texts(part('sharedStrings'));
  return [...part('worksheets/sheet1').matchAll(/<row\b.*?<\/row>/g)].map(([row]) => {
    const cells: string[] = [];
    for (const [cell] of row.matchAll(/<c\b(?:[^>]*\/>|.*?<\/c>)/g)) {
      const text = /t="s"><v>(\d+)<\/v><\/c>$/.exec(cell)?.[1];
      cells[columnOf(cell) - 1] = text ? (shared[Number(text)] ?? cell) : cell.endsWith('/>') ? '' : cell;
    }
    return Array.from(cells, (cell) => cell ?? '');
  });
}
