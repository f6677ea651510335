import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { closed, control, focused, keys, open, press, top } from './support/steps';

const app = useApp();

/** The newest past meeting, as the service has it now. */
async function newest(reader: Person) {
  const filter = encodeURIComponent('{"and":[{"dataset":"row"}]}');
  const { data } = await reader.call(`GET /mtc/v1/conflogs?filter=${filter}`);
  return data[0];
}
const contentOf = ({ summary }: { summary: string }) => JSON.parse(summary).content;

/** Publishes minutes for the newest meeting, and returns that meeting with them. */
async function publish(creator: Person, content: string) {
  const { seqid: confseqid } = await newest(creator);
  const summary = JSON.stringify({ content, publisher: '张三', number: '12' });
  await creator.call('PUT /mtc/v1/confsummarys', { confseqid, summary });
  return newest(creator);
}

const text = (page: Page) => top(page).getByRole('textbox', { name: '会议纪要内容' });

const FOREIGN =
  '<p><font color="#ff0000">红</font><a href="https://example.com/">链接</a></p>' +
  '<table><tbody><tr><td>格<img src="https://example.com/x.png"></td></tr></tbody></table>' +
  '<p><img src="x" onerror="alert(1)">末</p>';

test('minutes are written with formats and published; what others wrote stays as it was', async () => {
  const page = await app.signIn(1);
  const reader = await Person.signIn(app, 1);
  const detailModel = await publish(reader, FOREIGN);
  await open(page, '/CreateMeetingSummary', { detailModel, memberCount: 3 });
  await text(page).click();
  await keys(page, 'Control+End');
  await press(page, '粗体');
  await page.keyboard.insertText('<abc>');
  await press(page, '粗体');
  await press(page, '大标题');
  await page.keyboard.insertText('大');
  await press(page, '大标题');
  await page.keyboard.insertText('小');
  await page.getByText('12/1000字').waitFor();

  await app.dev('reply', { path: '/mtc/v1/confsummarys', body: { result: 500, msg: '纪要服务繁忙' } });
  await press(page, '发布');
  await page.getByText('纪要服务繁忙').waitFor();
  await press(page, '发布');
  await closed(page, '/CreateMeetingSummary');
  expect(contentOf(await newest(reader))).toBe(
    FOREIGN.replace(' src="x" onerror="alert(1)"', '').replace(
      '末',
      '末<b>&lt;abc&gt;</b><font size="7">大</font><font size="3">小</font>',
    ),
  );
});

test('what was moved about in the dark theme has no colour for others', async () => {
  const page = await app.signIn(1, { query: { theme: 'dark' } });
  const reader = await Person.signIn(app, 1);
  const detailModel = await publish(reader, '<p>甲<b>乙</b></p><p>丙</p>');
  await open(page, '/CreateMeetingSummary', { detailModel });
  await text(page).click();
  await keys(page, 'Control+a', 'Control+c', 'Control+End', 'Control+v');
  await page.getByText('6/1000字').waitFor();
  await press(page, '发布');
  await closed(page, '/CreateMeetingSummary');
  const content = contentOf(await newest(reader));
  expect(content).toMatch(/丙.*甲.*乙.*丙/);
  expect(content).not.toContain('color');
});

test('letters of another screen grow with a TV, and keep their size for others when their line moves', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  const reader = await Person.signIn(app, 1);
  const detailModel = await publish(reader, '<p>己</p><p style="font-size: 16px">贴</p><h2>题</h2>');
  await open(page, '/CreateMeetingSummary', { detailModel });
  const heights = await text(page)
    .locator('p')
    .evaluateAll((lines) => lines.map((line) => line.getBoundingClientRect().height));
  expect(heights).toEqual([expect.closeTo(28.4, 0), heights[0]]);
  await text(page).click();
  await keys(page, 'Control+End', 'Home', 'Backspace');
  await press(page, '发布');
  await closed(page, '/CreateMeetingSummary');
  expect(contentOf(await newest(reader))).toMatch(/^<p>己.*16px">贴<span style="[^"]*font-size: 24px;/);
});

test('what is brought from elsewhere loads nothing, and what is too long is not published', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', {
    detailModel: { summary: '字'.repeat(999), starttime: '2026-03-04 10:00:00' },
  });
  await text(page).click();
  await keys(page, 'Control+End', 'a', 'b');
  await page.getByText('1000/1000字').waitFor();
  await page.evaluate(async () => {
    const html = '<b>贴</b><img src="https://example.com/x.png">';
    const brought = new ClipboardItem({ 'text/html': new Blob([html], { type: 'text/html' }) });
    await navigator.clipboard.write([brought]);
  });
  await keys(page, 'Control+v');
  await page.getByText('1001/1000字').waitFor();
  expect(await text(page).locator('img[src]').count()).toBe(0);
  await press(page, '发布');
  await page.getByText('会议纪要内容超出1000字数限制，无法发布').waitFor();
});

test.each([
  ['a table', '<table><tbody><tr><td>格</td></tr></tbody></table>'],
  ['code', '<p>见</p><pre>格</pre>'],
])('below %s that was pasted one writes on', async (_, html) => {
  const page = await app.signIn(1);
  const summary = JSON.stringify({ content: '<p>任务</p>', publisher: '张三', number: '12' });
  await open(page, '/CreateMeetingSummary', { detailModel: { summary } });
  await text(page).click();
  await page.evaluate(async (html) => {
    const brought = new ClipboardItem({ 'text/html': new Blob([html], { type: 'text/html' }) });
    await navigator.clipboard.write([brought]);
  }, html);
  await keys(page, 'Control+End', 'Control+v');
  await page.keyboard.insertText('完');
  await expect.poll(() => text(page).innerHTML()).toMatch(/^<p>任务.*格.*<\/(table|pre)><p>完<\/p>$/);
});

test('a pasted photo is made small while one writes on, and too much of them is called so', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', { detailModel: { starttime: '2026-03-04 10:00:00' } });
  await text(page).click();
  await page.evaluate(async () => {
    const photo = new OffscreenCanvas(2000, 1000);
    photo.getContext('2d')!.fillRect(0, 0, 9, 9);
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': photo.convertToBlob() })]);
  });
  await keys(page, 'Control+v');
  await page.keyboard.insertText('图');
  const picture = text(page).locator('img[src^="data:image/"]');
  const width = () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width).toBe(1280);
  expect(await text(page).innerHTML()).toMatch(/^<img [^>]*>图$/);

  await app.dev('reply', { path: '/mtc/v1/confsummarys', status: 413 });
  await press(page, '发布');
  await page.getByText('内容过大，请减少后重试').waitFor();
});

test('what was left in the middle is there again, but not over what others have published', async () => {
  const page = await app.signIn(1);
  const summary = JSON.stringify({ content: '旧', publisher: '张三', number: '12' });
  const editor = async (seqid: string, given = summary) => {
    await open(page, '/CreateMeetingSummary', { detailModel: { seqid, summary: given } });
    return text(page).textContent();
  };
  const leaveBy = async (way: () => Promise<unknown>) => {
    await way();
    await closed(page, '/CreateMeetingSummary');
  };
  const back = () => keys(page, 'Escape');
  await editor('1');
  await text(page).fill('新');
  await app.dev('reply', { path: '/mtc/v1/confsummarys', body: { result: 500, msg: '纪要服务繁忙' } });
  await press(page, '发布');
  await page.getByText('纪要服务繁忙').waitFor();
  await leaveBy(back);
  expect(await editor('2')).toBe('旧');
  await leaveBy(back);
  expect(await editor('1')).toBe('新');
  await leaveBy(back);
  expect(await editor('1', '别人写的')).toBe('别人写的');
  await text(page).fill('新');
  await leaveBy(() => press(page, '取消'));
  expect(await editor('1', '别人写的')).toBe('别人写的');
});

test('one sees what one writes, however long the text and wide its table', async () => {
  const page = await app.signIn(1);
  const content = `${'<p>行</p>'.repeat(60)}<table><tr>${'<td>格</td>'.repeat(20)}</tr></table>`;
  const summary = JSON.stringify({ content, publisher: '张三', number: '12' });
  await open(page, '/CreateMeetingSummary', { detailModel: { summary } });
  await text(page).click({ position: { x: 30, y: 30 } });
  await keys(page, ...Array(40).fill('ArrowDown'));
  const place = await page.evaluate(() => {
    const caret = getSelection()!.getRangeAt(0).getBoundingClientRect();
    return document.elementFromPoint(caret.x, caret.bottom - 1)?.textContent;
  });
  expect(place).toBe('行');
  await keys(page, 'Control+End');
  const bar = await control(page, '粗体').boundingBox();
  expect(bar?.x).toBeGreaterThan(0);
  await page.keyboard.insertText('完');
  expect(await text(page).innerHTML()).toMatch(/<\/table><p>完<\/p>$/);
});

test('a remote writes in a format that it chose', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  await open(page, '/CreateMeetingSummary', { detailModel: { summary: '旧的' }, memberCount: 3 });
  await expect.poll(() => focused(page)).toBe('选项');
  await keys(page, 'ArrowDown', 'ArrowDown', 'Enter', 'End', 'ArrowDown');
  await expect.poll(() => focused(page)).toBe('下划线');
  await keys(page, 'Enter');
  await page.keyboard.insertText('新的');
  expect(await text(page).innerHTML()).toBe('<p>旧的<u>新的</u></p>');
});

test('newer minutes of another device are replaced only if the person wants that', async () => {
  const page = await app.signIn(1);
  const elsewhere = await Person.signIn(app, 1);
  const detailModel = await publish(elsewhere, '旧');
  await publish(elsewhere, '新');
  await open(page, '/CreateMeetingSummary', { detailModel });
  await text(page).fill('我的');
  await press(page, '发布');
  await press(page, '返回');
  expect(contentOf(await newest(elsewhere))).toBe('新');
  await press(page, '发布');
  await press(page, '替换');
  await closed(page, '/CreateMeetingSummary');
  expect(contentOf(await newest(elsewhere))).toBe('我的');
});

/** The colour at a place of a picture, counted from its lower left corner, and the picture's size. */
const look = (page: Page, png: Buffer, x: number, y: number) =>
  page.evaluate(
    async ([data, left, up]) => {
      const picture = new Image();
      picture.src = `data:image/png;base64,${data}`;
      await picture.decode();
      const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
      canvas.drawImage(picture, -left, up - picture.height);
      const { width, height } = picture;
      return { width, height, colour: [...canvas.getImageData(0, 0, 1, 1).data.slice(0, 3)] };
    },
    [png.toString('base64'), x, y] as const,
  );

test('minutes are saved as a picture that holds them whole, however long and wide they are', async () => {
  const page = await app.signIn(1);
  const table = `<table><tr>${'<td>格</td>'.repeat(10)}</tr></table>`;
  const content = `${table}${'<p>一行</p>'.repeat(600)}<div style="background-color: rgb(0, 0, 255)">末<br>尾</div>`;
  const summary = JSON.stringify({ content, publisher: '张三', number: '12' });
  const detailModel = { theme: '周会/一', starttime: '2026-03-04 10:00:00', summary };
  await open(page, '/MeetingSummaryPreview', { detailModel, memberCount: 3 });
  const coming = page.waitForEvent('download');
  await press(page, '导出');
  const file = await coming;
  expect(file.suggestedFilename()).toBe('周会一20260304100000.png');
  const picture = await look(page, await readFile(await file.path()), 600, 40);
  expect(picture).toMatchObject({ colour: [0, 0, 255] });
  expect(picture.height).toBeGreaterThan(10_000);
  await control(page, '导出').waitFor();
});
