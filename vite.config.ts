import { preact } from '@preact/preset-vite';
import { defineConfig } from 'vite';
import { designLengths } from './scripts/design-lengths.ts';
import { scriptBudget } from './scripts/script-budget.ts';

export default defineConfig({
  plugins: [
    preact(),
    scriptBudget([
      { until: 'the consent dialog stands', pages: ['browser', 'StartPage', 'PreviewPage'], kilobytes: 40 },
      {
        until: 'the sign-in page stands',
        pages: ['browser', 'StartPage', 'PreviewPage', 'services', 'LoginPage'],
        kilobytes: 60,
      },
      { until: 'the home page stands', pages: ['browser', 'services', 'BottomTabbar'], kilobytes: 60 },
    ]),
  ],
  css: { postcss: { plugins: [designLengths()] } },
  // The oldest web view is that of a TV box nobody updates.
  build: { target: 'chrome90', cssTarget: 'chrome90', manifest: true, reportCompressedSize: false },
});
