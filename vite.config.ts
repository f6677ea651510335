import { createHash } from 'node:crypto';
import { preact } from '@preact/preset-vite';
import { defineConfig, type Plugin } from 'vite';
import { boardBridge } from './scripts/board-bridge.ts';
import { designLengths } from './scripts/design-lengths.ts';
import { emblaLicense } from './scripts/embla-license.ts';

/** Moves the style sheets to the end of `index.html`, so that browsers show the launch page before they are loaded. */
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

/**
 * Lists the scripts that a signed-in user needs for the home page in a browser. `index.html` loads them in advance.
 */
const preloadHome: Plugin = {
  name: 'preload-home',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle }) {
      const chunks = Object.values(bundle!).filter((one) => one.type === 'chunk');
      const needed = chunks
        .filter(({ name }) => /^(home|browser)$/.test(name))
        .flatMap(({ fileName, imports }) => [fileName, ...imports]);
      const files = [...new Set(needed)].filter((file) => !html.includes(file));
      return html.replace('<html', `$& data-home="${files.map((file) => `/${file}`).join(' ')}"`);
    },
  },
};

/**
 * Adds hashes to the files in `index.html` (Subresource Integrity). While a build is being copied, a server may send an
 * incomplete file. With the hash, the browser rejects it.
 */
const integrity: Plugin = {
  name: 'integrity',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const page = bundle['index.html'];
      if (page?.type !== 'asset') return;
      page.source = String(page.source).replace(/(?:src|href)="\/(assets\/[^"]+)"/g, (attribute, file) => {
        const built = bundle[file]!;
        const hash = createHash('sha256').update(built.type === 'chunk' ? built.code : built.source);
        return `${attribute} integrity="sha256-${hash.digest('base64')}"`;
      });
    },
  },
};

/** Replaces Vite's function around every `import()` by the one in `core/importing.ts`. */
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
  plugins: [preact(), launchFirst, preloadHome, integrity, importFetched, boardBridge, emblaLicense],
  css: { postcss: { plugins: [designLengths()] } },
  build: {
    // The oldest supported web view is that of TV boxes, which are never updated.
    target: 'chrome90',
    cssTarget: 'chrome90',
    // One style sheet for all pages, so that none can open without its styles.
    cssCodeSplit: false,
    // Adds the file itself if it has no dependencies, because Vite doesn't. `index.html` already loads its script, and
    // Firefox reports an error for a link to a script that is loading.
    modulePreload: {
      polyfill: false,
      resolveDependencies: (file, needed, { hostType }) =>
        needed.length || hostType === 'html' ? needed : [file],
    },
    rolldownOptions: {
      output: {
        // `core/importing.ts` checks for this end, to recognise incomplete files
        postFooter: '//.',
        // Few files for each page, because many small files take longer on a slow connection.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'] },
            // the first pages, each with the modules that the groups above don't contain
            { name: 'first', test: /start.PreviewPage\.tsx/ },
            { name: 'login', test: /login.LoginPage\.tsx/ },
            { name: 'home', test: /home.BottomTabbar\.tsx/ },
            { name: 'browser', test: /console.(browser|store)\.ts/ },
            { name: 'shared', test: /src.(ui|core|api|platform)|lucide/, minShareCount: 3 },
          ],
        },
      },
    },
    license: { fileName: 'licenses.md' },
    reportCompressedSize: false,
  },
});
