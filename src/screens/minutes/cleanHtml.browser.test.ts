import { expect, test } from 'vitest';
import { cleanHtml, forOthers } from './cleanHtml';
import { showReadably } from './colours';

test.each([
  // what others wrote looks as it did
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
  // but for what every text has by itself
  [
    '<font color="#000">甲</font><b style="color: black; width: 1px">乙</b><b style="color: white">丙</b>',
    '<font>甲</font><b style="width: 1px;">乙</b><b>丙</b>',
  ],
  ['<p bgcolor="#fff">甲<b style="background: #fafafa">乙</b></p>', '<p>甲<b>乙</b></p>'],
  // and what begins outside of it
  ['<p style="text-indent: -18pt">1.</p><p style="margin-left: -9pt">2.</p>', '<p>1.</p><p>2.</p>'],
  // and does nothing
  ['<p onclick="x()">字<script>x()</script><style>p { color: red }</style></p>', '<p>字</p>'],
  ['<form action="/x"><input value="1">字<button>发</button></form>', '字发'],
  ['<a href="javascript:x()">字</a><a href="/cc/v1">字</a>', '<a>字</a><a>字</a>'],
  ['<img src="/x.png" alt="图"><iframe src="/"></iframe>', '<img alt="图">'],
  [
    '<p style="position: fixed; inset: 0; background: url(/x); color: red">字</p>',
    '<p style="color: red">字</p>',
  ],
])('%s', (html, clean = html) => {
  expect(cleanHtml(html)).toBe(clean);
});

test('more elements than a page can bear are read as their text', () => {
  const html = `${'<b>'.repeat(100_000)}甲 &lt;b&gt;<p>乙</p>丙`;
  expect(cleanHtml(html)).toBe('<p style="white-space: pre-line">甲 &lt;b&gt;乙\n丙</p>');
});

test('letters that nobody could read in a theme are seen in another colour there, and published in their own', () => {
  const html = '<p style="color: rgb(0, 32, 96);">蓝</p><p style="color: yellow;">黄</p>';
  const text = document.createElement('div');
  text.innerHTML = html;
  showReadably(text);
  const seen = (theme: string) =>
    [...text.querySelectorAll('p')].map(({ style }) => style.getPropertyValue(`--on-${theme}`));
  const [blue, yellow] = ['rgb(0,32,96)', 'rgb(255,255,0)'];
  expect(seen('light')).toEqual([blue, expect.not.stringContaining('255')]);
  expect(seen('dark')).toEqual([expect.stringMatching(/,255\)$/), yellow]);
  expect(forOthers(text.innerHTML)).toBe(html);
});

test('a picture from elsewhere is not loaded, and is there again for others', () => {
  const html = '<img alt="图" src="https://example.com/x.png">';
  expect(cleanHtml(html)).toBe('<img alt="图" data-src="https://example.com/x.png">');
  expect(cleanHtml(cleanHtml(html))).toBe(cleanHtml(html));
  expect(forOthers(cleanHtml(html))).toBe(html);
});
