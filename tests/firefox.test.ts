import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { findNetworkCard } from '../service/sfu/relay/Transport';
import { useApp } from './support/app';
import { findProgram } from './support/browser';

/** Without a network card, Firefox can't exchange media with the local service. */
const firefox = findNetworkCard() && findProgram('firefox-esr', 'firefox');

/**
 * Opens a page in the installed Firefox, which Playwright can't control, by WebDriver BiDi. Returns a function that
 * evaluates an expression in the page. It resolves to `undefined` if that fails.
 */
async function openInFirefox(url: string) {
  // not in the folder for temporary files, because Ubuntu's Firefox is a snap, which can't access it
  const profile = await mkdtemp(resolve('node_modules/.cache/firefox-'));
  const options = ['--headless', '--remote-debugging-port=0', '--profile', profile];
  const browser = spawn(firefox!, options, { stdio: 'ignore' });
  const exited = once(browser, 'exit');
  onTestFinished(async () => {
    browser.kill('SIGKILL');
    await exited;
    // the processes of its pages end a moment later
    await rm(profile, { recursive: true, maxRetries: 10 });
  });
  const readPort = async () =>
    JSON.parse(await readFile(join(profile, 'WebDriverBiDiServer.json'), 'utf8')).ws_port;
  const socket = new WebSocket(`ws://127.0.0.1:${await vi.waitFor(readPort, 60_000)}/session`);
  await once(socket, 'open');
  const send = async (method: string, params: object) => {
    socket.send(JSON.stringify({ id: 1, method, params }));
    const [response] = await once(socket, 'message');
    return JSON.parse(String(response)).result;
  };
  await send('session.new', { capabilities: {} });
  const { contexts } = await send('browsingContext.getTree', {});
  const { context } = contexts[0];
  await send('browsingContext.navigate', { context, url, wait: 'complete' });
  return async (expression: string) => {
    const script = { expression, target: { context }, awaitPromise: true };
    return (await send('script.evaluate', script))?.result?.value;
  };
}

const app = useApp();

test.skipIf(!firefox)('in Firefox, the application loads once, and users see other members', async () => {
  const evaluate = await openInFirefox(`${app.url}?as=2&hurry=blindly`);
  await expect.poll(() => evaluate(`!!document.querySelector('[data-page="/bottomTabbar"]')`)).toBe(true);
  // the launch page stays if the page is going to reload, because it takes a file for missing
  await expect.poll(() => evaluate(`!!document.querySelector('body > main')`)).toBe(false);
  await evaluate(`void host.call('answerInvite', { meetingId: '10000001' })`);
  const title = `document.querySelector('[data-page="/InMeeting"] header')?.innerText`;
  await expect.poll(() => evaluate(title)).toContain('1000-0001');
  await app.dev('crowd', { confid: '10000001', people: 1, cameras: 1 });
  const isPlaying = `[...document.querySelectorAll('video')].some((video) => video.currentTime > 0)`;
  await expect.poll(() => evaluate(isPlaying)).toBe(true);
});
