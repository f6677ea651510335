import { expect, test } from 'vitest';
import { cleanHtml, forOthers } from './cleanHtml';

test.each([
  // what others wrote looks as it did
  ['<p><b>粗</b><font size="7" color="#ff0000">红</font></p>'],
  ['<a href="https://example.com/1">计划</a><a href="mailto:a@b.cn">信</a>'],
  ['<table border="1"><tbody><tr><td colspan="2">格</td></tr></tbody></table>'],
  ['<span style="color: rgb(200, 2, 3); font-size: 20px; text-decoration-line: underline">字</span>'],
  ['&lt;abc&gt;'],
  ['<p style="background-color: rgb(0, 0, 90)"><font color="#ffffff">字</font></p>'],
  // but for the colours of a theme
  [
    '<font color="#333">甲</font><b style="color: black; width: 1px">乙</b><b style="color: white">丙</b>',
    '<font>甲</font><b style="width: 1px;">乙</b><b>丙</b>',
  ],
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

test('a picture from elsewhere is not loaded, and is there again for others', () => {
  const html = '<img alt="图" src="https://example.com/x.png">';
  expect(cleanHtml(html)).toBe('<img alt="图" data-src="https://example.com/x.png">');
  expect(cleanHtml(cleanHtml(html))).toBe(cleanHtml(html));
  expect(forOthers(cleanHtml(html))).toBe(html);
});
