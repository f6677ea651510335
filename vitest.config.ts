import { preact } from '@preact/preset-vite';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { designLengths } from './scripts/design-lengths.ts';
import { chromiumPath } from './tests/support/browser.ts';
import { serviceCommands } from './tests/support/serviceCommands.ts';
import { sfuCommands } from './tests/support/sfuCommands.ts';

/** Meetings with real media need the processor for themselves. */
const oneAfterTheOther = (groupOrder: number) => ({ maxWorkers: 2, sequence: { groupOrder } });

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,service,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
          sequence: { groupOrder: 0 },
        },
      },
      {
        plugins: [preact()],
        css: { postcss: { plugins: [designLengths()] } },
        optimizeDeps: {
          include: [
            'preact',
            'preact/hooks',
            'preact/jsx-dev-runtime',
            '@preact/signals',
            'valibot',
            'sdp-transform',
            'embla-carousel',
            'lucide',
          ],
        },
        test: {
          name: 'browser',
          ...oneAfterTheOther(1),
          include: ['{src,service}/**/*.browser.test.{ts,tsx}'],
          expect: { poll: { timeout: 10_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 375, height: 812 },
            commands: { ...serviceCommands, ...sfuCommands },
            provider: playwright({
              launchOptions: {
                executablePath: chromiumPath,
                args: [
                  '--use-fake-device-for-media-stream=device-count=2',
                  '--use-fake-ui-for-media-stream',
                  '--autoplay-policy=no-user-gesture-required',
                  '--disable-background-networking',
                ],
              },
              contextOptions: { locale: 'zh-CN', timezoneId: 'Asia/Shanghai' },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'system',
          ...oneAfterTheOther(2),
          include: ['tests/**/*.test.ts'],
          globalSetup: 'tests/support/build.ts',
          isolate: false,
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
    ],
  },
});
