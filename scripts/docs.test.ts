import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';

const files = ['docs', 'scripts', 'service', 'src', 'tests'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) =>
    join(folder, name).replaceAll('\\', '/'),
  ),
);
const documents = ['README.md', ...files.filter((file) => file.endsWith('.md'))];

const namedIn = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name = '']) => name);

test.each(documents)('%s only names files that exist, and what is in them', (document) => {
  const text = readFileSync(document, 'utf8').replace(/```.*?```/gs, '');
  const find = (name: string) => (existsSync(name) ? name : files.find((file) => file.endsWith(`/${name}`)));
  expect(namedIn(text, /`([\w./-]+\.(?:tsx?|mjs|css|md))`/g).filter((name) => !find(name))).toEqual([]);
  const identifiers = [...text.matchAll(/`(\w+)`\s+in\s+`([\w./-]+\.tsx?)`/g)];
  const isMissing = ([, name = '', file = '']: string[]) => !readFileSync(find(file)!, 'utf8').includes(name);
  expect(identifiers.filter(isMissing).map(([named]) => named)).toEqual([]);
  const isBroken = (link: string) => !existsSync(join(dirname(document), link));
  expect(namedIn(text, /\]\(([^)#:]+)[^):]*\)/g).filter(isBroken)).toEqual([]);
});

test.each([
  'docs/architecture.md',
  'service/README.md',
  'src/api/README.md',
  'src/media/README.md',
  'src/meeting/README.md',
])('%s only names identifiers that exist in the code', (document) => {
  const sources = [...files.filter((file) => /\.(tsx?|css)$/.test(file)), 'vite.config.ts'];
  const words = new Set(sources.flatMap((file) => readFileSync(file, 'utf8').match(/\w+/g) ?? []));
  const identifiers = namedIn(readFileSync(document, 'utf8'), /`(?:\w+\.)?(\w+)(?:\([^`]*\))?`/g);
  expect(identifiers.length).toBeGreaterThan(10);
  expect(identifiers.filter((name) => !words.has(name))).toEqual([]);
});
