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

/** Shows a list of these pages; one without rows is not there on the first try. */
function show(...pages: (string[] | undefined)[]) {
  const asked: number[] = [];
  const list = new PagedList({
    load: async (at) => {
      const isRetry = asked.includes(at);
      asked.push(at);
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
  return asked;
}

test('pages come until the place is full, and one that failed when it is asked for again', async () => {
  const asked = show(['甲'], undefined, ['丙'], []);
  await page.getByText('加载失败，重新加载').click();
  await expect.element(page.getByText('已没有更多数据')).toBeVisible();
  expect(asked).toEqual([1, 2, 2, 3, 4]);
});

test('a list that did not come is not called empty', async () => {
  const asked = show(undefined, []);
  await expect.element(page.getByText('网络请求出错')).toBeVisible();
  await page.getByText('重新加载').click();
  await expect.element(page.getByText('已没有更多数据')).toBeVisible();
  expect(asked).toEqual([1, 1, 2]);
  show([]);
  await expect.element(page.getByText('暂无会议')).toBeVisible();
});
