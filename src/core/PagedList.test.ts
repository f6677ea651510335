import { expect, test } from 'vitest';
import { PagedList } from './PagedList';
import { failed, ok, type Result } from './result';

interface Reply {
  data?: { id?: string; theme?: string }[];
  pages?: number;
}

/** Creates a list. `reply` responds to one of its requests, by index. `shown` returns the visible rows. */
function createList() {
  const requests: { page: number; respond: (reply: Result<Reply, { msg: string }>) => void }[] = [];
  const list = new PagedList({
    load: (page) =>
      new Promise<Result<Reply, { msg: string }>>((respond) => requests.push({ page, respond })),
    rowsOf: ({ data }) => data,
    pagesOf: ({ pages }) => pages,
    keyOf: ({ id }) => id,
  });
  const reply = async (index: number, reply: Reply | 'failed') => {
    requests[index]?.respond(reply === 'failed' ? failed({ msg: '网络请求出错' }) : ok(reply));
    await new Promise((done) => setTimeout(done));
  };
  const shown = () => list.rows.value.map(({ id, theme = '' }) => `${id}${theme}`).join(' ');
  return { list, requests, reply, shown };
}
const rows = (...ids: string[]) => ({ data: ids.map((id) => ({ id })) });

test('requests a failed page again, and nothing after a page without rows', async () => {
  const { list, requests, reply, shown } = createList();
  const first = list.reload();
  await reply(0, 'failed');
  expect(await first).toBe(false);
  expect([list.page.value, list.failure.value?.msg]).toEqual([0, '网络请求出错']);

  list.nextPage();
  list.nextPage();
  await reply(1, rows('a', 'b'));
  list.nextPage();
  await reply(2, 'failed');
  expect([shown(), list.failure.value?.msg, list.hasMore.value]).toEqual(['a b', '网络请求出错', true]);
  list.nextPage();
  await reply(3, rows('c'));
  list.nextPage();
  await reply(4, {});
  expect(requests.map(({ page }) => page)).toEqual([1, 1, 2, 2, 3]);
  expect([shown(), list.failure.value, list.hasMore.value]).toEqual(['a b c', undefined, false]);
});

test('stops if the service returns its last page again', async () => {
  const { list, reply, shown } = createList();
  list.reload();
  await reply(0, rows('a', 'b'));
  list.nextPage();
  await reply(1, rows('a', 'b'));
  expect([shown(), list.hasMore.value]).toEqual(['a b', false]);
});

test('stops after the number of pages that the service has returned', async () => {
  const { list, reply } = createList();
  list.reload();
  await reply(0, { ...rows('a'), pages: 2 });
  expect(list.hasMore.value).toBe(true);
  list.nextPage();
  await reply(1, { ...rows('b'), pages: 2 });
  expect(list.hasMore.value).toBe(false);
});

test('ignores the response to a request that was replaced by another', async () => {
  const { list, reply, shown } = createList();
  list.reload();
  await reply(0, rows('a'));
  const late = list.nextPage();
  list.reload();
  await reply(2, rows('new'));
  await reply(1, rows('old'));
  await late;
  expect(shown()).toBe('new');

  list.restart();
  expect([shown(), list.page.value]).toEqual(['', 0]);
  await reply(3, rows('found'));
  expect(shown()).toBe('found');
});

test('refreshes all loaded pages in the background', async () => {
  const { list, requests, reply, shown } = createList();
  list.reload();
  await reply(0, 'failed');
  list.refresh();
  await reply(1, rows('a'));
  expect([shown(), list.failure.value]).toEqual(['a', undefined]);
  list.nextPage();
  await reply(2, rows('b'));

  list.refresh();
  await reply(3, rows('new', 'a'));
  expect([shown(), list.loading.value]).toEqual(['a b', 0]);
  await reply(4, rows('c'));
  expect([shown(), list.page.value, list.hasMore.value]).toEqual(['new a c', 2, true]);
  list.refresh();
  await reply(5, 'failed');
  expect([shown(), list.failure.value]).toEqual(['new a c', undefined]);
  expect(requests.map(({ page }) => page)).toEqual([1, 1, 2, 1, 2, 1]);
});

test.each([
  [0, 1],
  [1, 0],
])('shows the newer response when a reload and a refresh overlap, response %i first', async (...order) => {
  const { list, reply, shown } = createList();
  list.reload();
  list.refresh();
  for (const at of order) await reply(at, rows(at ? 'new' : 'old'));
  expect([shown(), list.loading.value]).toEqual(['new', 0]);
});

test.each(['refresh', 'nextPage'] as const)(
  'shows changed rows and the next page when `refresh` and `nextPage` overlap, %s first',
  async (first) => {
    const { list, reply, shown } = createList();
    list.reload();
    await reply(0, rows('a', 'b'));
    const second = first === 'refresh' ? 'nextPage' : 'refresh';
    list[first]();
    list[second]();
    const [refreshRequest, nextPageRequest] = first === 'refresh' ? [1, 2] : [2, 1];
    await reply(refreshRequest, rows('b'));
    await reply(3, rows('c'));
    expect([shown(), list.loading.value]).toEqual(['b c', 0]);
    await reply(nextPageRequest, rows('a'));
    expect(shown()).toBe('b c');
  },
);

test('shows a repeated row once with its new content, and all rows without a key', async () => {
  const { list, reply, shown } = createList();
  list.reload();
  await reply(0, rows('a', 'b'));
  list.nextPage();
  await reply(1, { data: [{ id: 'b', theme: '!' }, { id: 'c' }, {}, {}] });
  expect(shown()).toBe('a b! c undefined undefined');
});
