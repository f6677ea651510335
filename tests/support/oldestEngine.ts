import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliDecompress } from 'node:zlib';
import { selectors } from 'playwright-core';
import { launchAt } from './browser';

const run = promisify(execFile);
const CACHE = resolve('node_modules/.cache');
const engine = join(CACHE, 'chromium-91');

/** An npm package that contains Chromium 91 for Linux. */
const [NAME, VERSION] = ['chrome-aws-lambda', '9.0.0'];
const SHA512 = '9+ZgDNAHlQ18pJL2QpBbPK7Knad/a23IaNYQO3AuJQsjW/XKGQdt8mgyKpP85x0iD3WN1ZDdMgibumCz27jT7Q==';

export const isOldestSupported = process.platform === 'linux' && process.arch === 'x64';

async function fetchEngine() {
  const folder = await mkdtemp(`${engine}.`);
  await run('npm', ['pack', `${NAME}@${VERSION}`, '--pack-destination', folder]);
  const packed = join(folder, `${NAME}-${VERSION}.tgz`);
  const sum = createHash('sha512')
    .update(await readFile(packed))
    .digest('base64');
  if (sum !== SHA512) throw new Error(`${NAME} ${VERSION} has an unexpected checksum`);
  await run('tar', ['-xzf', packed, '-C', folder, 'package/bin/chromium.br']);
  const binary = await promisify(brotliDecompress)(await readFile(join(folder, 'package/bin/chromium.br')));
  await writeFile(join(folder, 'chromium'), binary, { mode: 0o755 });
  await rename(join(folder, 'chromium'), engine);
  await rm(folder, { recursive: true });
}

/** Adds `checkVisibility`, which Playwright needs and Chromium 91 doesn't have. */
const content = `(() => {
  Element.prototype.checkVisibility ??= function () { return this.getClientRects().length > 0; };
  return { query: () => null, queryAll: () => [] };
})()`;

/** Starts Chromium 91, nearly the oldest supported engine. Downloads it if it is missing. */
export async function launchOldest(...args: string[]) {
  if (!existsSync(engine)) await fetchEngine();
  await selectors.register('taught', { content }, { contentScript: true });
  return launchAt(engine, '--disable-gpu', ...args);
}
