import { expect, test } from 'vitest';
import { cleanHtml, htmlToPublish } from './cleanHtml';
import { addReadableColours } from './colours';
import styles from './minutesText.module.css';

test.each([
  // formatted text stays as it is
  ['<p><b>粗</b><font size="7" color="#ff0000">红</font></p>'],
  ['<a href="https://example.com/1">计划</a><a href="mailto:a@b.cn">信</a>'],
  ['<table border="1"><tbody><tr><td colspan="2">格</td></tr></tbody></table>'],
  ['<span style="color: rgb(200, 2, 3); font-size: 20px; text-decoration-line: underline">字</span>'],
  ['&lt;abc&gt;'],
  ['<p style="background-color: rgb(0, 0, 90)"><font color="#ffffff">字</font></p>'],
  [
    '<mark>记</mark><font color="#003300">绿</font><p style="color: red">红<b style="color: black">黑</b></p>',
  ],
  ['<p style="margin-left: 18pt; text-indent: -18pt">1. 字</p>'],
  // except colours that every theme sets itself
  [
    '<font color="#000">甲</font><b style="color: black; font-size: 9px">乙</b><b style="color: white">丙</b>',
    '<font>甲</font><b style="font-size: 9px;">乙</b><b>丙</b>',
  ],
  ['<p bgcolor="#fff">甲<b style="background: #fafafa">乙</b></p>', '<p>甲<b>乙</b></p>'],
  // except text that would begin left of the page
  ['<p style="text-indent: -18pt">1.</p><p style="margin-left: -9pt">2.</p>', '<p>1.</p><p>2.</p>'],
  // except styles that hide text, or make the page wider or higher
  [
    '<ul style="width: 25000px"><li style="white-space: nowrap">甲</li></ul><p style="white-space: pre">乙</p>',
    '<ul><li>甲</li></ul><p style="white-space: pre-wrap">乙</p>',
  ],
  [
    '<a style="color: transparent">甲</a><a style="color: rgba(0, 0, 0, 0)">乙</a><b style="color: rgb(255, 0, 0)">丙</b>',
    '<a>甲</a><a>乙</a><b style="color: rgb(255, 0, 0)">丙</b>',
  ],
  [
    '<table border="5000"><tbody><tr><td style="border: 3000px solid red">格</td></tr></tbody></table>',
    '<table><tbody><tr><td>格</td></tr></tbody></table>',
  ],
  ['<p style="border: 1.5pt solid red">甲</p>', '<p style="border: 1.5pt solid red">甲</p>'],
  ['<table style="width: 400px"><tbody><tr><td style="width: 50%">格</td></tr></tbody></table>'],
  // except everything that runs code, loads something or covers the page
  ['<p onclick="x()">字<script>x()</script><style>p { color: red }</style></p>', '<p>字</p>'],
  ['<form action="/x"><input value="1">字<button>发</button></form>', '字发'],
  ['<a href="javascript:x()">字</a><a href="/cc/v1">字</a>', '<a>字</a><a>字</a>'],
  ['<img src="/x.png" alt="图"><iframe src="/"></iframe>', '<img alt="图">'],
  [
    '<p style="position: fixed; inset: 0; background: url(/x); color: red">字</p>',
    '<p style="color: red">字</p>',
  ],
])('cleans %s', (html, clean = html) => {
  expect(cleanHtml(html)).toBe(clean);
});

/** Wraps text as browsers do when the user copies only a part of an element. */
const wrapped = (colours: string, text: string) =>
  `<span style="${colours}; display: inline !important; float: none;">${text}</span>`;

test.each([
  [
    'a dark page with highlighted words',
    '<p style="color: #eee; background-color: #111">甲乙丙<mark>丁</mark><i style="background: #500">戊</i></p>',
    '<p>甲乙丙<mark>丁</mark><i style="background-color: rgb(85, 0, 0); color: rgb(238, 238, 238)">戊</i></p>',
  ],
  [
    'a dark page with a longer code block',
    '<p style="color: #eee; background: #111">甲<b style="color: red">乙</b>丙</p><pre style="color: #eee; background: #222">丁丁丁丁</pre>',
    '<p>甲<b style="color: red">乙</b>丙</p><pre>丁丁丁丁</pre>',
  ],
  [
    'a dark page without a background in its HTML',
    '<p style="color: #ddd">甲<b style="color: red">乙</b>丙</p>',
  ],
  [
    'a white page that ends with a dark box',
    '<p>甲乙<b style="color: orange">丙</b><mark>丁</mark></p><div style="background: #123"><b style="color: #eee">戊</b></div>',
    '<p>甲乙<b style="color: orange">丙</b><mark>丁</mark></p><div><b>戊</b></div>',
  ],
  [
    'a dark page with a table',
    '<p style="color: #eee; background: #111">甲乙丙</p><table><tbody><tr style="color: #eee; background: #000"><td>丁</td></tr></tbody></table>',
    '<p>甲乙丙</p><table><tbody><tr><td>丁</td></tr></tbody></table>',
  ],
  [
    'a chat message that mentions a person',
    `<a style="color: rgb(0, 0, 99)">@张三丰</a>${wrapped('color: rgb(1, 1, 1); background-color: rgb(149, 236, 105)', '好')}`,
    '<a style="color: rgb(0, 0, 99)">@张三丰</a><span style="color: rgb(1, 1, 1)">好</span>',
  ],
  [
    'a white page that ends with a highlighted word',
    `${wrapped('color: rgb(1, 1, 1)', '甲')}<span style="background-color: yellow">乙丙</span>`,
    '<span style="color: rgb(1, 1, 1)">甲</span><span style="background-color: yellow">乙丙</span>',
  ],
])(
  'removes the page colours from text of %s',
  (_, html, clean = '<p>甲<b style="color: red">乙</b>丙</p>') => {
    expect(cleanHtml(html, true)).toBe(clean);
  },
);

test('replaces the list markers that word processors write in a symbol font', () => {
  const marker = (font: string, text: string) =>
    `<span style='font-family:${font}'><span style='mso-list:Ignore'>${text}<span>&nbsp; </span></span></span>`;
  const text = document.createElement('div');
  text.innerHTML = cleanHtml(`<p>${marker('Wingdings', 'l')}甲</p><p>${marker('Arial', '1.')}乙</p>`, true);
  expect(text.textContent).toBe('•\u00a0 甲1.\u00a0 乙');
});

test('runs no code while it cleans pasted HTML', async () => {
  const image = '<img src="data:," onerror="document.title = \'ran\'">';
  expect(cleanHtml(wrapped('color: red', image), true)).not.toContain('onerror');
  const later = new Image();
  await new Promise((fails) => {
    later.onerror = fails;
    later.src = 'data:,';
  });
  expect(document.title).not.toBe('ran');
});

test.each([
  ['many', 100_000],
  ['deep', 200],
])('shows HTML with too %s elements as plain text', (_, count) => {
  const html = `${'<i>'.repeat(count)}甲 &lt;b&gt;<p>乙</p>丙`;
  expect(cleanHtml(html)).toBe('<p style="white-space: pre-line">甲 &lt;b&gt;乙\n丙</p>');
});

test('displays unreadable text in a readable colour, and publishes the original one', () => {
  const html = '<p style="color: rgb(0, 32, 96);">蓝</p><p style="color: yellow;">黄</p>';
  const text = document.createElement('div');
  text.innerHTML = html;
  addReadableColours(text);
  const displayed = (theme: string) =>
    [...text.querySelectorAll('p')].map(({ style }) => style.getPropertyValue(`--on-${theme}`));
  const [blue, yellow] = ['rgb(0,32,96)', 'rgb(255,255,0)'];
  expect(displayed('light')).toEqual([blue, expect.not.stringContaining('255')]);
  expect(displayed('dark')).toEqual([expect.stringMatching(/,255\)$/), yellow]);
  expect(htmlToPublish(text.innerHTML)).toBe(html);
});

test('loads no image from a web server, and publishes its URL again', () => {
  const html = '<img alt="图" src="https://example.com/x.png">';
  expect(cleanHtml(html)).toBe('<img alt="图" data-src="https://example.com/x.png">');
  expect(cleanHtml(cleanHtml(html))).toBe(cleanHtml(html));
  expect(htmlToPublish(cleanHtml(html))).toBe(html);
});

test.each([
  ['is not stretched', 'width="600" height="300" src="data:,"', 150],
  [
    'leaves only a small frame if it is not loaded',
    'width="600" height="1800" data-src="https://x.cn/"',
    160,
  ],
])('an image wider than the page %s', (_, attributes, height) => {
  const text = document.createElement('div');
  text.className = styles.text as string;
  text.style.cssText = 'width: 300px; --dh: 1px';
  text.innerHTML = `<img ${attributes}>`;
  document.body.append(text);
  expect(text.firstElementChild).toMatchObject({ clientWidth: 300, clientHeight: height });
  text.remove();
});
