import { preact } from '@preact/preset-vite';
import { defineConfig, type Plugin } from 'vite';
import { boardBridge } from './scripts/board-bridge.ts';
import { designLengths } from './scripts/design-lengths.ts';
import { emblaLicense } from './scripts/embla-license.ts';

/** Style sheets wait behind the launch page, which would else wait for them. */
const launchFirst: Plugin = {
  name: 'launch-first',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const sheets = html.match(/ *<link rel="stylesheet".*>\n/g) ?? [];
      return sheets
        .reduce((rest, sheet) => rest.replace(sheet, ''), html)
        .replace(/ *<\/body>/, `${sheets.join('')}$&`);
    },
  },
};

/** Puts a function of our own around every `import()`, where Vite has one that preloads. */
const importFetched: Plugin = {
  name: 'import-fetched',
  apply: 'build',
  enforce: 'pre',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler: (code) =>
      `import { importFetched } from '/src/core/importing.ts';
      ${code.replace('const __vitePreload =', 'const __vitePreload = importFetched, unused =')}`,
  },
};

export default defineConfig({
  plugins: [preact(), launchFirst, importFetched, boardBridge, emblaLicense],
  css: { postcss: { plugins: [designLengths()] } },
  build: {
    // The oldest web view is that of a TV box nobody updates.
    target: 'chrome90',
    cssTarget: 'chrome90',
    // Vite leaves out a file that needs no others.
    modulePreload: {
      polyfill: false,
      resolveDependencies: (file, needed) => (needed.length ? needed : [file]),
    },
    rolldownOptions: {
      output: {
        // What many pages share comes in few files: dozens of tiny ones take a slow device longer.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'], priority: 1 },
            { name: 'icons', test: /lucide/, minShareCount: 5 },
            { name: 'kit', test: /src.ui.(above|small|pages|rows)/, minShareCount: 10 },
            { name: 'core', test: /src.core/, minShareCount: 10 },
            { name: 'api', test: /src.api/, minShareCount: 10 },
            { name: 'platform', test: /src.platform/, minShareCount: 10 },
          ],
        },
      },
    },
    manifest: true,
    license: { fileName: 'licenses.md' },
    reportCompressedSize: false,
  },
});
