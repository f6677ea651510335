import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { build } from 'vite';

const built = new Map<string, Promise<string>>();

async function bundle(entry: string): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry, formats: ['iife'], name: 'tested' } },
  });
  const [{ output }] = result as { output: { code: string }[] }[] as [{ output: [{ code: string }] }];
  return output[0].code;
}

/**
 * Opens an empty page that has the exports of a module as the global variable `tested`. Code that a test evaluates
 * counts as a user gesture, for example to play audio. `script` runs without one.
 */
export async function openModule(browser: Browser | BrowserContext, module: URL, script = ''): Promise<Page> {
  const entry = fileURLToPath(module);
  const code = built.get(entry) ?? bundle(entry);
  built.set(entry, code);
  const html = `<meta charset="utf-8"><script>${await code};${script}</script>`;
  const server = createServer((_, response) => {
    response.setHeader('content-type', 'text/html').end(html);
  })
    .listen(0, '127.0.0.1')
    .unref();
  await once(server, 'listening');
  const page = await browser.newPage();
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/`);
  return page;
}
