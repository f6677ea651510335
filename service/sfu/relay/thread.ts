import { parentPort } from 'node:worker_threads';
import { MediaRelay } from './MediaRelay';

/** Runs a relay on a thread of its own, so that nothing else in the service holds its packets up. */
const port = parentPort!;
const relay = new MediaRelay((speaking) => port.postMessage({ speaking }));

port.on('message', async ({ id, name, args }: { id: number; name: keyof MediaRelay; args: unknown[] }) => {
  const answer = await (relay[name] as (...args: unknown[]) => unknown)(...args);
  port.postMessage({ id, answer });
});
