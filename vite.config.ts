import { preact } from '@preact/preset-vite';
import { defineConfig } from 'vite';
import { designLengths } from './scripts/design-lengths';
import { scriptBudget } from './scripts/script-budget';

export default defineConfig({
  plugins: [
    preact(),
    scriptBudget([
      { until: 'the consent dialog stands', pages: ['PreviewPage'], kilobytes: 40 },
      { until: 'the sign-in page stands', pages: ['PreviewPage', 'LoginPage'], kilobytes: 60 },
    ]),
  ],
  css: { postcss: { plugins: [designLengths()] } },
  // The oldest web view is that of a TV box nobody updates.
  build: { target: 'chrome90', cssTarget: 'chrome90', manifest: true, reportCompressedSize: false },
});
