import { preact } from '@preact/preset-vite';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { designLengths } from './scripts/design-lengths.ts';
import { chromiumPath } from './tests/support/browser.ts';
import { serviceCommands } from './tests/support/serviceCommands.ts';
import { sfuCommands } from './tests/support/sfuCommands.ts';

/** Tests wait for events, and a machine with other things to do lets them wait. */
const patient = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 30_000 } } };

export default defineConfig({
  test: {
    /** As many again run in the browser. */
    maxWorkers: '50%',
    projects: [
      {
        test: {
          name: 'node',
          ...patient,
          include: ['{src,service,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
          isolate: false,
          setupFiles: 'tests/support/sharedWorker.ts',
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
          ...patient,
          include: ['{src,service}/**/*.browser.test.{ts,tsx}'],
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
                  '--use-fake-device-for-media-stream=device-count=2,fps=10',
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
          ...patient,
          include: ['tests/*.test.ts'],
          globalSetup: 'tests/support/build.ts',
          isolate: false,
        },
      },
      {
        // a simulation replaces the clock and the random numbers of its process
        test: {
          name: 'simulation',
          testTimeout: 900_000,
          include: ['tests/simulation/*.test.ts'],
          isolate: true,
        },
      },
    ],
  },
});
