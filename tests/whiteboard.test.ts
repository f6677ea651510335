import type { Frame, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useApp } from './support/app';

const app = useApp();

interface Board {
  mvWhiteBoard: Record<string, (text: string) => void>;
}

/** Two boards in one page: the one of who shares, and a viewer's. */
async function twoBoards(page: Page): Promise<[Frame, Frame]> {
  await page.setContent(
    ['memid=me&owner=1', 'memid=you&bgcolor=rgba(255,255,255,0)&owner=0']
      .map((query) => `<iframe width="400" height="300" src="${app.url}/mwbv/#/?${query}"></iframe>`)
      .join(''),
  );
  await page.evaluate(() => {
    Object.assign(window, { told: [] });
    addEventListener('message', ({ data }) => {
      if (data.handler === 'handleWhiteBoard')
        (window as never as { told: string[] }).told.push(data.args[0]);
    });
  });
  const [, owner, viewer] = page.frames();
  return [owner!, viewer!];
}

test('who may draw on a whiteboard is seen on it, and cleared with it', async () => {
  const page = await app.visit();
  await page.goto(`${app.url}/yinsi/index/index.html`);
  const [owner, viewer] = await twoBoards(page);
  const call = (board: Frame, name: string, text = '') =>
    board.evaluate(([name, text]) => (window as never as Board).mvWhiteBoard[name]!(text), [
      name,
      text,
    ] as const);
  const told = () =>
    page.evaluate(() => (window as never as { told: string[] }).told.map((text) => JSON.parse(text)));
  const colour = (frame: Frame) =>
    frame.evaluate(() => {
      const canvas = document.querySelector('canvas')!;
      return [...canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data];
    });
  await call(viewer, 'setPaintColor', 'rgba(0,0,0,1)');
  await call(viewer, 'setOptions', '{"strokeWidth":18}');
  await call(viewer, 'setDrawingTool', 'line');
  const board = (await page.locator('iframe').nth(1).boundingBox())!;
  await page.mouse.move(board.x + 50, board.y + 151);
  await page.mouse.down();
  await page.mouse.move(board.x + 350, board.y + 151);
  await page.mouse.up();

  await expect.poll(told).toMatchObject([{ operation: 'added', memid: 'you', object: { tool: 'line' } }]);
  expect([await colour(owner), await colour(viewer)]).toEqual([
    [255, 255, 255, 255],
    [0, 0, 0, 255],
  ]);
  await call(owner, 'changeObject', JSON.stringify((await told())[0]));
  expect(await colour(owner)).toEqual([0, 0, 0, 255]);

  await call(owner, 'clear');
  await expect.poll(told).toHaveLength(2);
  const [, cleared] = await told();
  expect(cleared).toEqual({ operation: 'clear', memid: 'me', memidList: ['you'] });
  await call(viewer, 'changeObject', JSON.stringify(cleared));
  expect([await colour(owner), await colour(viewer)]).toEqual([
    [255, 255, 255, 255],
    [0, 0, 0, 0],
  ]);
});
