import { parentPort } from 'node:worker_threads';
import { MediaRelay } from './MediaRelay';

/** Runs the relay in a worker thread, so that requests to the service don't delay media packets. */
const port = parentPort!;
const relay = new MediaRelay((speaking) => port.postMessage({ speaking }));

/** An error in one transport must not end the others. */
process.on('uncaughtException', (error) => console.error('error in the media relay:', error));

port.on('message', async ({ id, name, args }: { id: number; name: keyof MediaRelay; args: unknown[] }) => {
  const call = async () => (relay[name] as (...args: unknown[]) => unknown)(...args);
  const result = await call().catch((error) => console.error(`${name} failed in the media relay:`, error));
  port.postMessage({ id, result });
});
