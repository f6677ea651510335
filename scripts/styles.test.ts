import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';

test('all classes that components use are in their style sheets', () => {
  const components = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.tsx'))
    .map((name) => join('src', name));
  const missing = components.flatMap((component) => {
    const text = readFileSync(component, 'utf8');
    return [...text.matchAll(/import (\w+) from '(.+\.module\.css)'/g)].flatMap(([, styles, file = '']) => {
      const sheet = readFileSync(join(dirname(component), file), 'utf8');
      const used = [...text.matchAll(new RegExp(`(?<!/)\\b${styles}\\.(\\w+)`, 'g'))].map(([, name]) => name);
      return used.filter((name) => !new RegExp(`\\.${name}\\b`).test(sheet)).map((name) => [component, name]);
    });
  });
  expect(missing).toEqual([]);
});
