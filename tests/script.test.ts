import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { expect, inject, test } from 'vitest';
import { policyFor } from './support/app';

interface Chunk {
  file: string;
  name?: string;
  isEntry?: boolean;
  imports?: string[];
}

const application = inject('application');
const sha256 = (text: string) => `sha256-${createHash('sha256').update(text).digest('base64')}`;
const read = (file: string) => readFileSync(`${application}/${file}`, 'utf8');
const chunks: Record<string, Chunk> = JSON.parse(read('.vite/manifest.json'));

/** The compressed size in kilobytes, without Vite's list of all files, which grows with the number of pages. */
const sizeOf = (file: string) =>
  gzipSync(read(file).replace(/^const __vite__mapDeps=.*\n/, '')).length / 1000;

test.each([
  ['the consent dialog', 'first', 42, 6],
  ['the sign-in page', 'login', 45, 7],
  ['the home page', 'home', 64, 8],
])('%s needs only a few small scripts', (_, page, kilobytes, files) => {
  const loaded = new Set<string>();
  const load = (key: string) => {
    if (loaded.has(key)) return;
    loaded.add(key);
    chunks[key]?.imports?.forEach(load);
  };
  const keyOf = (module: string) => Object.keys(chunks).find((key) => chunks[key]?.name === module) ?? module;
  for (const module of ['index', 'browser', page]) load(keyOf(module));
  const sizes = [...loaded].map((key) => [key, sizeOf(chunks[key]!.file)] as const);
  const total = sizes.reduce((sum, [, size]) => sum + size, 0);
  expect(total, sizes.map(([key, size]) => `${key} ${size.toFixed(1)}`).join('\n')).toBeLessThan(kilobytes);
  expect(loaded.size).toBeLessThan(files);
});

test('docs/nginx.conf allows the inline script and style of index.html', () => {
  const [, script = '', style = ''] =
    /<script>(.*?)<\/script>.*<style>(.*?)<\/style>/s.exec(read('index.html')) ?? [];
  const policy = policyFor('');
  expect(policy).toContain(sha256(script));
  expect(policy).toContain(sha256(style));
});
