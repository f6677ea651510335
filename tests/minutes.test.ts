import { readFile } from 'node:fs/promises';
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { closed, control, fill, focused, keys, onPage, open, pages, press, top } from './support/steps';

const app = useApp();

/** The record of the newest past meeting. */
async function newestMeeting(reader: Person) {
  const filter = encodeURIComponent('{"and":[{"dataset":"row"}]}');
  const { data } = await reader.call(`GET /mtc/v1/conflogs?filter=${filter}`);
  return data[0];
}
const contentOf = ({ summary }: { summary: string }) => JSON.parse(summary).content;

/** Publishes minutes for the newest meeting, and returns that meeting with them. */
async function publish(creator: Person, content: string) {
  const { seqid: confseqid } = await newestMeeting(creator);
  const summary = JSON.stringify({ content, publisher: '张三', number: '12' });
  await creator.call('PUT /mtc/v1/confsummarys', { confseqid, summary });
  return newestMeeting(creator);
}

/** The editor's arguments for a meeting that the service doesn't know. */
const unknownMeeting = (content: string, seqid = '1') => ({
  detailModel: {
    seqid,
    starttime: '2026-03-04 10:00:00',
    summary: JSON.stringify({ content, publisher: '张三', number: '12' }),
  },
});

/** Pastes data of these types, as if the user had copied it from another page. */
async function paste(page: Page, data: { [type: string]: string }) {
  await page.evaluate(async (data) => {
    const blobs = Object.entries(data).map(([type, text]) => [type, new Blob([text], { type })]);
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
  }, data);
  await keys(page, 'Control+v');
}

const text = (page: Page) => top(page).getByRole('textbox', { name: '会议纪要内容' });

const EXISTING_TEXT =
  '<p><font color="#ff0000">红</font><a href="https://example.com/">链接</a></p>' +
  '<table><tbody><tr><td>格<img src="https://example.com/x.png"></td></tr></tbody></table>' +
  '<p><img src="x" onerror="alert(1)">末</p>';

test('publishes formatted text, and leaves the existing text unchanged', async () => {
  const page = await app.signIn(1);
  const reader = await Person.signIn(app, 1);
  const detailModel = await publish(reader, EXISTING_TEXT);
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
  await keys(page, 'Escape');
  await press(page, '继续编辑');
  await press(page, '发布');
  await closed(page, '/CreateMeetingSummary');
  expect(contentOf(await newestMeeting(reader))).toBe(
    EXISTING_TEXT.replace(' src="x" onerror="alert(1)"', '').replace(
      '末',
      '末<b>&lt;abc&gt;</b><font size="7">大</font><font size="3">小</font>',
    ),
  );
});

test('publishes no theme colours when text was copied in the dark theme', async () => {
  const page = await app.signIn(1, { query: { theme: 'dark' } });
  const reader = await Person.signIn(app, 1);
  const detailModel = await publish(reader, '<p>甲<b>乙</b></p><p>丙</p>');
  await open(page, '/CreateMeetingSummary', { detailModel });
  await text(page).click();
  await keys(page, 'Control+a', 'Control+c', 'Control+End', 'Control+v');
  await page.getByText('6/1000字').waitFor();
  await press(page, '发布');
  await closed(page, '/CreateMeetingSummary');
  const content = contentOf(await newestMeeting(reader));
  expect(content).toMatch(/丙.*甲.*乙.*丙/);
  expect(content).not.toContain('color');
});

test('scales font sizes on a TV, and publishes the original ones', async () => {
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
  expect(contentOf(await newestMeeting(reader))).toMatch(
    /^<p>己.*16px">贴<span style="[^"]*font-size: 24px;/,
  );
});

test('loads no image of a pasted page, and rejects minutes of more than 1000 characters', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting('字'.repeat(999)));
  await text(page).click();
  await keys(page, 'Control+End', 'a', 'b');
  await page.getByText('1000/1000字').waitFor();
  await paste(page, { 'text/html': '<b>贴</b><img src="https://example.com/x.png">' });
  await page.getByText('1001/1000字').waitFor();
  expect(await text(page).locator('img[src]').count()).toBe(0);
  await press(page, '发布');
  await page.getByText('会议纪要内容超出1000字数限制，无法发布').waitFor();
});

test('keeps the formats of a long pasted text, and undoes it in one step', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting('<p>甲乙</p>'));
  await text(page).click();
  await keys(page, 'Control+Home', 'ArrowRight');
  // merging this text into the paragraph would block the page for a minute
  const nested = '<span style="color: red">'.repeat(20) + '<b>贴</b>'.repeat(2000);
  await paste(page, { 'text/html': nested });
  await page.getByText('2002/1000字').waitFor();
  expect(await text(page).locator('b').count()).toBe(2000);
  await keys(page, 'Control+z');
  expect(await text(page).innerHTML()).toBe('<p>甲乙</p>');
});

test('pastes only the plain text if nothing is left of the HTML after cleaning', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting('甲'));
  await text(page).click();
  await keys(page, 'Control+End');
  const frame = '<iframe style="position: fixed; inset: 0" srcdoc="登录"></iframe>';
  await paste(page, { 'text/html': frame, 'text/plain': '<乙>' });
  await page.getByText('4/1000字').waitFor();
  expect(await text(page).innerHTML()).toBe('甲&lt;乙&gt;');
});

test.each([
  ['a table', '<table><tbody><tr><td>格</td></tr></tbody></table>'],
  ['a code block', '<p>见</p><pre>格</pre>'],
])('adds an empty line below %s that was pasted at the end', async (_, html) => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting('<p>任务</p>'));
  await text(page).click();
  await keys(page, 'Control+End');
  await paste(page, { 'text/html': html });
  await page.keyboard.insertText('完');
  await expect.poll(() => text(page).innerHTML()).toMatch(/^<p>任务.*格.*<\/(table|pre)><p>完<\/p>$/);
});

test('reduces a pasted photo while the user types, and reports minutes that are too large for the service', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting(''));
  await text(page).click();
  await page.evaluate(async () => {
    const photo = new OffscreenCanvas(2000, 1000);
    photo.getContext('2d')!.fillRect(0, 0, 9, 9);
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': photo.convertToBlob() })]);
  });
  await keys(page, 'Control+v');
  await page.keyboard.insertText('图');
  const image = text(page).locator('img[src^="data:image/"]');
  const width = () => image.evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width).toBe(1280);
  expect(await text(page).innerHTML()).toMatch(/^<img [^>]*>图$/);

  await app.dev('reply', { path: '/mtc/v1/confsummarys', status: 413 });
  await press(page, '发布');
  await page.getByText('内容过大，请减少后重试').waitFor();
});

/** Pastes a file, as the browser does after the user has copied it. The clipboard API can't write these types. */
const pasteFile = (page: Page, type: string, content: string, html = '') =>
  text(page).evaluate(
    (editor, [type, content, html]) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.setData('text/html', html);
      dataTransfer.items.add(new File([content], 'x', { type }));
      const init = { inputType: 'insertFromPaste', dataTransfer, bubbles: true, cancelable: true };
      editor.dispatchEvent(new InputEvent('beforeinput', init));
    },
    [type, content, html] as const,
  );

test('pastes the cells of a spreadsheet, not the image that comes with them', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting(''));
  await text(page).click();
  await pasteFile(page, 'image/png', '', '<table><tbody><tr><td>格</td></tr></tbody></table>');
  await expect.poll(() => text(page).innerHTML()).toContain('<td>格</td>');
});

test('converts a pasted SVG, and reports an image that the browser cannot decode', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting(''));
  await text(page).click();
  await pasteFile(page, 'image/svg+xml', '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
  await text(page).locator('img[src^="data:image/"]').waitFor();
  await pasteFile(page, 'image/heic', 'ftypheic');
  await page.getByText('无法粘贴该图片').waitFor();
  expect(await text(page).locator('img').count()).toBe(1);
});

test('keeps the images of text that was copied from minutes, and reduces them', async () => {
  const page = await app.signIn(1);
  const src = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 2000, height: 10 });
    canvas.getContext('2d');
    return canvas.toDataURL();
  });
  await open(page, '/CreateMeetingSummary', unknownMeeting(`<p>图<img src="${src}"></p>`));
  await text(page).locator('img[src]').waitFor();
  await text(page).click();
  await keys(page, 'Control+a', 'Control+c', 'Control+End', 'Control+v');
  const images = text(page).locator('img');
  const widths = () => images.evaluateAll((all: HTMLImageElement[]) => all.map((one) => one.naturalWidth));
  await expect.poll(widths).toEqual([2000, 1280]);
});

test('displays embedded images, but none above 16 megapixels', async () => {
  const page = await app.signIn(1);
  const images = await page.evaluate(() =>
    [4100, 100].map((side) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
      canvas.getContext('2d');
      return `<img alt="${side}" src="${canvas.toDataURL()}">`;
    }),
  );
  await open(page, '/MeetingSummaryPreview', unknownMeeting(images.join('')));
  await top(page).locator('img[alt="100"][src]').waitFor();
  const large = top(page).locator('img[alt="4100"]');
  // loads the image again, which takes as long as the application needs to read its size
  await large.evaluate(async (image: HTMLImageElement) => {
    const again = Object.assign(new Image(), { src: image.dataset.src ?? image.src });
    await again.decode();
  });
  expect(await large.getAttribute('src')).toBeNull();
});

test('asks before the user loses changes', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeetingSummary', unknownMeeting('<p>旧</p><img src="https://example.com/x.png">'));
  await text(page).click();
  await keys(page, 'Escape');
  await closed(page, '/CreateMeetingSummary');

  await open(page, '/CreateMeetingSummary', unknownMeeting('旧'));
  await text(page).fill('新');
  await keys(page, 'Escape');
  await press(page, '继续编辑');
  expect(await text(page).textContent()).toBe('新');

  // also while the service is asked whether there are newer minutes
  const check = new Promise<Route>((take) => page.route(/conflogs/, take, { times: 1 }));
  const published: string[] = [];
  page.on('request', (request) => /confsummarys/.test(request.url()) && published.push(request.url()));
  await press(page, '发布');
  const route = await check;
  await page.getByText('发布中').click(); // closes the busy indicator
  await press(page, '取消');
  await press(page, '放弃');
  await closed(page, '/CreateMeetingSummary');
  await Promise.all([page.waitForResponse(/conflogs/), route.continue()]);
  await page.evaluate(() => new Promise((later) => setTimeout(later, 100)));
  expect(published).toEqual([]);
});

test.each([
  ['/CreateMeetingSummary', {}],
  ['/CreateMeetingSummary', { detailModel: { summary: '旧' } }],
  ['/MeetingSummaryPreview', undefined],
] as const)('%s closes with a notice if the host app passes %j', async (route, args) => {
  const page = await app.signIn(1);
  await page.evaluate(([name, given]) => window.host?.open(name, given), [route, args] as const);
  await page.getByText('缺少会议信息，无法打开会议纪要').waitFor();
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('keeps the caret and the toolbar visible in long text with a wide table', async () => {
  const page = await app.signIn(1);
  const content = `${'<p>行</p>'.repeat(60)}<table><tr>${'<td>格</td>'.repeat(20)}</tr></table>`;
  await open(page, '/CreateMeetingSummary', unknownMeeting(content));
  await text(page).click({ position: { x: 30, y: 30 } });
  await keys(page, ...Array(40).fill('ArrowDown'));
  const textAtCaret = await page.evaluate(() => {
    const caret = getSelection()!.getRangeAt(0).getBoundingClientRect();
    return document.elementFromPoint(caret.x, caret.bottom - 1)?.textContent;
  });
  expect(textAtCaret).toBe('行');
  await keys(page, 'Control+End');
  const bar = await control(page, '粗体').boundingBox();
  expect(bar?.x).toBeGreaterThan(0);
  await page.keyboard.insertText('完');
  expect(await text(page).innerHTML()).toMatch(/<\/table><p>完<\/p>$/);
});

test('a remote control can choose a format and type in it', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  await open(page, '/CreateMeetingSummary', unknownMeeting('<p>旧的</p>'));
  await expect.poll(() => focused(page)).toBe('选项');
  await keys(page, 'ArrowDown', 'ArrowDown', 'Enter', 'End', 'ArrowDown');
  await expect.poll(() => focused(page)).toBe('下划线');
  await keys(page, 'Enter');
  await page.keyboard.insertText('新的');
  expect(await text(page).innerHTML()).toBe('<p>旧的<u>新的</u></p>');
});

test('asks before it replaces newer minutes from another device, and keeps the changes as a draft', async () => {
  const page = await app.signIn(1);
  const otherDevice = await Person.signIn(app, 1);
  const detailModel = await publish(otherDevice, '旧');
  await publish(otherDevice, '新');
  await open(page, '/CreateMeetingSummary', { detailModel });
  await text(page).fill('我的');
  await press(page, '发布');
  await press(page, '返回');
  expect(contentOf(await newestMeeting(otherDevice))).toBe('新');
  await press(page, '取消');
  await closed(page, '/CreateMeetingSummary');

  await open(page, '/CreateMeetingSummary', { detailModel });
  await press(page, '已发布');
  expect(await text(page).textContent()).toBe('新');
  await press(page, '取消');
  await closed(page, '/CreateMeetingSummary');

  await open(page, '/CreateMeetingSummary', { detailModel });
  await press(page, '草稿');
  expect(await text(page).textContent()).toBe('我的');
  await press(page, '发布');
  await closed(page, '/CreateMeetingSummary');
  expect(contentOf(await newestMeeting(otherDevice))).toBe('我的');
});

test('keeps what the user writes while the minutes are published, and after the sign-in has expired', async () => {
  const page = await app.signIn(1);
  const elsewhere = await Person.signIn(app, 1);
  const detailModel = await publish(elsewhere, '旧');
  await open(page, '/CreateMeetingSummary', { detailModel });
  await text(page).fill('一');
  const request = new Promise<Route>((take) => page.route(/confsummarys/, take, { times: 1 }));
  await press(page, '发布');
  const route = await request;
  await page.getByText('发布中').click(); // closes the busy indicator
  await text(page).fill('一二');
  await route.continue();
  await page.getByText('发布成功').waitFor();
  await page.getByText('发布成功').waitFor({ state: 'detached' });
  expect([await text(page).textContent(), contentOf(await newestMeeting(elsewhere))]).toEqual(['一二', '一']);

  await app.dev('reply', { path: '/conflogs', status: 401, times: 2 });
  await press(page, '发布');
  await press(page, '确定');
  await fill(page, '请输入密码', 'meeting_1');
  await press(page, '登录');
  await press(page, '获取验证码');
  await press(page, '验证');
  await page.getByText('获取验证码成功').waitFor();
  await fill(page, '请输入验证码', (await app.dev('sms?utel=13800000001')).code);
  await press(page, '完成');
  await onPage(page, '/bottomTabbar');
  await open(page, '/CreateMeetingSummary', { detailModel });
  await press(page, '草稿');
  expect(await text(page).textContent()).toBe('一二');
});

test('asks before it replaces minutes that are missing in the record of the host app', async () => {
  const page = await app.signIn(1);
  const otherDevice = await Person.signIn(app, 1);
  const record = await publish(otherDevice, '新');
  await open(page, '/CreateMeetingSummary', { detailModel: { ...record, summary: '' } });
  await text(page).fill('我的');
  await press(page, '发布');
  await press(page, '替换');
  await closed(page, '/CreateMeetingSummary');
  expect(contentOf(await newestMeeting(otherDevice))).toBe('我的');
});

/** The size of a PNG, and the colour of the pixel at `x` and `y`, counted from the lower left corner. */
const readPng = (page: Page, png: Buffer, x: number, y: number) =>
  page.evaluate(
    async ([data, left, up]) => {
      const image = new Image();
      image.src = `data:image/png;base64,${data}`;
      await image.decode();
      const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
      canvas.drawImage(image, -left, up - image.height);
      const { width, height } = image;
      return { width, height, colour: [...canvas.getImageData(0, 0, 1, 1).data.slice(0, 3)] };
    },
    [png.toString('base64'), x, y] as const,
  );

test('exports long and wide minutes completely as an image', async () => {
  const page = await app.signIn(1);
  const table = `<table><tr>${'<td>格</td>'.repeat(10)}</tr></table>`;
  const content = `${table}${'<p>一行</p>'.repeat(300)}<div style="background-color: rgb(0, 0, 255)">末<br>尾</div>`;
  const summary = JSON.stringify({ content, publisher: '张三', number: '12' });
  const detailModel = { theme: '周会/一', starttime: '2026-03-04 10:00:00', summary };
  await open(page, '/MeetingSummaryPreview', { detailModel, memberCount: 3 });
  const coming = page.waitForEvent('download');
  await press(page, '导出');
  const file = await coming;
  expect(file.suggestedFilename()).toBe('周会一20260304100000.png');
  const image = await readPng(page, await readFile(await file.path()), 600, 80);
  expect(image).toMatchObject({ colour: [0, 0, 255] });
  expect(image.height).toBeGreaterThan(10_000);
  await control(page, '导出').waitFor();
});
