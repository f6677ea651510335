import { expect, test } from 'vitest';
import { SearchViewModel } from './SearchViewModel';

test('loads the list of a tab once for each text, when the user opens the tab or submits the text', () => {
  const loads: string[] = [];
  const tab = (name: string) => (searched: () => string) => ({
    restart: () => loads.push(`${name} ${searched()}`),
  });
  const search = new SearchViewModel('周会', [tab('主题'), tab('主持人')]);
  search.select(1);
  search.select(0);
  expect(loads.splice(0)).toEqual(['主题 周会', '主持人 周会']);
  search.text.value = '张';
  search.select(1);
  search.select(0);
  search.select(1);
  search.find();
  expect(loads).toEqual(['主持人 张', '主题 张', '主持人 张']);
});
