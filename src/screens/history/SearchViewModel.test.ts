import { expect, test } from 'vitest';
import { SearchViewModel } from './SearchViewModel';

test('each tab asks once for what was submitted last, when people get there', () => {
  const asked: string[] = [];
  const tab = (name: string) => (searched: () => string) => ({
    restart: () => asked.push(`${name} ${searched()}`),
  });
  const search = new SearchViewModel('周会', [tab('主题'), tab('主持人')]);
  search.text.value = '张';
  search.select(1);
  search.select(0);
  expect(asked.splice(0)).toEqual(['主题 周会', '主持人 周会']);
  search.find();
  search.select(1);
  search.find();
  expect(asked).toEqual(['主题 张', '主持人 张', '主持人 张']);
});
