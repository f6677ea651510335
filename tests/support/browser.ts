import { spawnSync } from 'node:child_process';
import { type Browser, chromium } from 'playwright-core';

/** Returns the path of the first of these programs that is installed. */
export const findProgram = (...names: string[]) =>
  spawnSync('which', names, { encoding: 'utf8' }).stdout?.split('\n')[0]; // Windows has no `which`

/** The installed browser. The headless shell is much faster, so it is preferred. */
export const chromiumPath = process.env.CHROMIUM || findProgram('chromium-headless-shell', 'chromium');

/** Flags for all tests: they may use the camera and microphone, and send media without a network card. */
export const chromiumFlags = [
  '--use-fake-ui-for-media-stream',
  '--disable-background-networking',
  '--allow-loopback-in-peer-connection',
];

/** Starts Chromium with a fake camera and microphone, whose use is allowed. */
export const launchAt = (executablePath: string | undefined, ...args: string[]): Promise<Browser> =>
  chromium.launch({
    executablePath,
    // otherwise Chromium can't save files with Chinese names on machines without a language, such as containers
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
    args: [...chromiumFlags, '--use-fake-device-for-media-stream=fps=10', ...args],
  });

export const launch = (...args: string[]) => launchAt(chromiumPath, ...args);
