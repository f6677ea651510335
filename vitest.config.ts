import { preact } from '@preact/preset-vite';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { designLengths } from './scripts/design-lengths.ts';
import { chromiumFlags, chromiumPath } from './tests/support/browser.ts';
import { serviceCommands } from './tests/support/serviceCommands.ts';
import { sfuCommands } from './tests/support/sfuCommands.ts';

/** Tests wait for events, which may take long on a busy machine. */
const longTimeouts = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 30_000 } } };

export default defineConfig({
  test: {
    /** Half of the cores, because just as many workers run in the browser. */
    maxWorkers: '50%',
    projects: [
      {
        test: {
          name: 'node',
          ...longTimeouts,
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
          ...longTimeouts,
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
                  ...chromiumFlags,
                  '--use-fake-device-for-media-stream=device-count=2,fps=10',
                  '--autoplay-policy=no-user-gesture-required',
                ],
              },
              // A click on a page that is still sliding in may end up outside the frame of the test, and is lost.
              contextOptions: {
                locale: 'zh-CN',
                timezoneId: 'Asia/Shanghai',
                reducedMotion: 'reduce',
                // without it, Chromium sends no media to the loopback address if the computer has no network
                permissions: ['camera', 'microphone'],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'system',
          ...longTimeouts,
          include: ['tests/*.test.ts'],
          globalSetup: 'tests/support/build.ts',
          isolate: false,
        },
      },
      {
        // each simulation needs its own process, because it replaces the clock and the random numbers there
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
