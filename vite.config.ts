import { createHash } from 'node:crypto';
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

/** Tells `index.html` what home needs beyond the start: it asks for both at once. */
const homeAhead: Plugin = {
  name: 'home-ahead',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle }) {
      const chunks = Object.values(bundle!).filter((one) => one.type === 'chunk');
      const home = chunks.find(({ name }) => name === 'home')!;
      const files = [home.fileName, ...home.imports].filter((file) => !html.includes(file));
      return html.replace('<html', `$& data-home="${files.map((file) => `/${file}`).join(' ')}"`);
    },
  },
};

/** A server may send half of a file as the whole while a build is copied: browsers start with nothing but what was built. */
const wholeStart: Plugin = {
  name: 'whole-start',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const page = bundle['index.html'];
      if (page?.type !== 'asset') return;
      page.source = String(page.source).replace(/(?:src|href)="\/(assets\/[^"]+)"/g, (named, file) => {
        const built = bundle[file]!;
        const hash = createHash('sha256').update(built.type === 'chunk' ? built.code : built.source);
        return `${named} integrity="sha256-${hash.digest('base64')}"`;
      });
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
  plugins: [preact(), launchFirst, homeAhead, wholeStart, importFetched, boardBridge, emblaLicense],
  css: { postcss: { plugins: [designLengths()] } },
  build: {
    // The oldest web view is that of a TV box nobody updates.
    target: 'chrome90',
    cssTarget: 'chrome90',
    // One style sheet for all: no page can come without it.
    cssCodeSplit: false,
    // Vite leaves out a file that needs no others.
    modulePreload: {
      polyfill: false,
      resolveDependencies: (file, needed) => (needed.length ? needed : [file]),
    },
    rolldownOptions: {
      output: {
        // by which `core/importing.ts` knows that all of a file has come
        postFooter: '//.',
        // Each page comes in a handful of files: a slow line takes longer for many small ones than for a big one.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'] },
            // the pages of the first minute: each with all that it needs beyond those above it
            { name: 'first', test: /start.PreviewPage\.tsx/ },
            { name: 'login', test: /login.LoginPage\.tsx/ },
            { name: 'home', test: /home.BottomTabbar\.tsx/ },
            { name: 'shared', test: /src.(ui|core|api|platform)|lucide/, minShareCount: 3 },
          ],
        },
      },
    },
    license: { fileName: 'licenses.md' },
    reportCompressedSize: false,
  },
});
