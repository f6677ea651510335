import { render } from 'preact';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { PagedList } from '../../core/PagedList';
import { failed, ok } from '../../core/result';
import { watchScreen } from '../../core/screen';
import { Paged } from './Paged';
import '../theme.css';

let root: HTMLElement;
beforeEach(() => {
  watchScreen();
  root = document.body.appendChild(document.createElement('div'));
});
afterEach(() => {
  render(null, root);
  root.remove();
});

/**
 * Shows a list with these pages and returns the requested page numbers. The first request for an `undefined` page
 * fails.
 */
function show(...pages: (string[] | undefined)[]) {
  const requested: number[] = [];
  const list = new PagedList({
    load: async (at) => {
      const isRetry = requested.includes(at);
      requested.push(at);
      return pages[at - 1] || isRetry ? ok(pages[at - 1] ?? [`${at}`]) : failed({ msg: '网络请求出错' });
    },
    rowsOf: (rows) => rows,
    keyOf: (name) => name,
  });
  const View = () => (
    <div style={{ height: '300px', overflow: 'auto' }}>
      <Paged list={list} empty="暂无会议">
        {list.rows.value.map((name) => (
          <p key={name} style={{ height: '60px' }}>
            {name}
          </p>
        ))}
      </Paged>
    </div>
  );
  render(<View />, root);
  list.reload();
  return requested;
}

test('loads pages until the view is full, and retries a failed page on request', async () => {
  const requested = show(['甲'], undefined, ['丙'], []);
  await page.getByText('加载失败，重新加载').click();
  await expect.element(page.getByText('已没有更多数据')).toBeVisible();
  expect(requested).toEqual([1, 2, 2, 3, 4]);
});

test('shows an error instead of the empty state if the first page fails', async () => {
  const requested = show(undefined, []);
  await expect.element(page.getByText('网络请求出错')).toBeVisible();
  await page.getByText('重新加载').click();
  await expect.element(page.getByText('已没有更多数据')).toBeVisible();
  expect(requested).toEqual([1, 1, 2]);
  show([]);
  await expect.element(page.getByText('暂无会议')).toBeVisible();
});
