import { afterAll, beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { AppConfig } from '../../src/core/AppConfig';
import { BoardPage, boardUrl } from '../../src/screens/meeting/whiteboard/BoardPage';
import { type Drawing, isDrawing, type Point } from './drawing';
import { type Pen, toolOf } from './tools';

beforeAll(async () => {
  AppConfig.web = await commands.startService();
});
afterAll(() => commands.stopService(AppConfig.web));

async function open(memid: string, isOwner: boolean) {
  const frame = document.createElement('iframe');
  Object.assign(frame, { width: 200, height: 100, src: boardUrl({ memid, isOwner }).href });
  const board = new BoardPage(new AbortController().signal);
  frame.onload = () => board.load(frame);
  const told: object[] = [];
  board.events.on('message', (text) => told.push(JSON.parse(text)));
  const ready = new Promise((done) => board.events.on('ready', () => done(true)));
  document.body.append(frame);
  await ready;
  return { board, told };
}

/** Returns the colours at these points of the board: w(hite), r(ed), g(reen), b(lue) or - for transparent. */
async function look(board: BoardPage, ...places: [x: number, y: number][]) {
  const coming = new Promise<ImageBitmap>((done) => board.events.on('frame', (picture) => done(picture!)));
  board.call('frame');
  const picture = await coming;
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext('2d')!;
  context.drawImage(picture, 0, 0);
  return places
    .map(([x, y]) => {
      const [red, green, blue, opacity] = context.getImageData(
        x * canvas.width,
        y * canvas.height,
        1,
        1,
      ).data;
      if (!opacity) return '-';
      return red && green && blue ? 'w' : red ? 'r' : green ? 'g' : 'b';
    })
    .join('');
}

const drawing = (id: string, colour: string, x: number) => ({
  id,
  tool: 'rect-filler',
  colour,
  width: 0.01,
  points: [
    [x, 0.2],
    [x + 0.2, 0.8],
  ],
});
const places: [number, number][] = [
  [0.2, 0.5],
  [0.5, 0.5],
  [0.8, 0.5],
];

test('a board shows valid drawings of others, and each member can change only their own', async () => {
  const { board, told } = await open('me', true);
  board.call('setBackgroundColor', 'white');
  const seen = () => look(board, ...places);
  const receive = (operation: string, memid: string, object?: object) =>
    board.call('changeObject', JSON.stringify({ operation, memid, object }));
  receive('added', 'li', drawing('1', 'red', 0.1));
  receive('added', 'wang', drawing('1', 'lime', 0.4));
  await expect.poll(seen).toBe('rgw');

  const good = drawing('2', 'blue', 0.7);
  for (const wrong of [
    undefined,
    { ...good, tool: 'constructor' },
    { ...good, points: [] },
    { ...good, points: [[Number.NaN, 0]] },
    { ...good, points: 'all' },
    { ...good, width: '1' },
    { ...good, colour: {} },
  ])
    receive('added', 'li', wrong);
  for (const text of ['', 'null', '[]', '{"operation":"removed"}']) board.call('changeObject', text);
  receive('added', 'li', good);
  await expect.poll(seen).toBe('rgb');

  receive('modified', 'li', drawing('2', 'lime', 0.7));
  receive('removed', 'li', { id: '1' });
  await expect.poll(seen).toBe('wgg');
  receive('clear', 'li');
  await expect.poll(seen).toBe('wgw');
  expect(told).toEqual([]);

  receive('opened', 'wang');
  board.call('clear');
  await expect.poll(seen).toBe('www');
  await expect
    .poll(() => told)
    .toEqual([
      { operation: 'modified', memid: 'wang', object: [drawing('1', 'lime', 0.4)] },
      { operation: 'clear', memid: 'me', memidList: ['wang'] },
    ]);
});

test('a board over a shared image is transparent, and requests the earlier drawings of its user', async () => {
  const { board, told } = await open('li', false);
  await expect.poll(() => told).toEqual([{ operation: 'opened', memid: 'li' }]);
  board.call(
    'changeObject',
    JSON.stringify({ operation: 'modified', memid: 'li', object: drawing('1', 'red', 0.1) }),
  );
  await expect.poll(() => look(board, ...places)).toBe('r--');
  board.call('changeObject', JSON.stringify({ operation: 'clear', memid: 'me', memidList: ['li'] }));
  await expect.poll(() => look(board, ...places)).toBe('---');
  expect((await board.picture())?.type).toBe('image/png');
});

test('a long line is split into drawings of the maximum length', () => {
  const drawn: Drawing[] = [];
  const pen = {
    surface: { sheet: { height: 1 } },
    newDrawing: (tool: string, ...points: Point[]) => ({
      id: `${drawn.length}`,
      memid: 'me',
      tool,
      colour: 'red',
      width: 0.002,
      points,
    }),
    show() {},
    add: (drawing: Drawing) => drawn.push(drawing),
  };
  const stroke = toolOf('pencil')(pen as unknown as Pen, [0, 0])!;
  const way = Array.from({ length: 40_000 }, (_, at): Point => [(at % 1000) / 1000, at / 40_000]);
  stroke.move(way);
  stroke.lift?.();
  expect(drawn.length).toBeGreaterThan(10);
  expect(drawn.every(isDrawing)).toBe(true);
  for (const [at, next] of drawn.slice(1).entries())
    expect(next.points[0]).toEqual(drawn[at]!.points.slice(-1)[0]);
  expect(isDrawing({ ...drawn[0], points: way })).toBe(false);
});
