import { spawnSync } from 'node:child_process';
import { type Browser, chromium } from 'playwright-core';

/** The installed browser. The headless shell is much faster, so it is preferred. */
const found = spawnSync('which', ['chromium-headless-shell', 'chromium'], { encoding: 'utf8' }).stdout;
export const chromiumPath = process.env.CHROMIUM || found.split('\n')[0];

/** Starts Chromium with a fake camera and microphone, whose use is allowed. */
export const launchAt = (executablePath: string | undefined, ...args: string[]): Promise<Browser> =>
  chromium.launch({
    executablePath,
    args: [
      '--use-fake-device-for-media-stream=fps=10',
      '--use-fake-ui-for-media-stream',
      '--disable-background-networking',
      ...args,
    ],
  });

export const launch = (...args: string[]) => launchAt(chromiumPath, ...args);
