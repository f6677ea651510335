import { parentPort } from 'node:worker_threads';
import { MediaRelay } from './MediaRelay';

/** Runs a relay on a thread of its own, so that nothing else in the service holds its packets up. */
const port = parentPort!;
const relay = new MediaRelay((speaking) => port.postMessage({ speaking }));

/** A handshake gone wrong must not end all connections. */
process.on('uncaughtException', (error) => console.error('The relay goes on after', error));

port.on('message', async ({ id, name, args }: { id: number; name: keyof MediaRelay; args: unknown[] }) => {
  const call = async () => (relay[name] as (...args: unknown[]) => unknown)(...args);
  const answer = await call().catch((error) => console.error(`The relay refuses ${name}:`, error));
  port.postMessage({ id, answer });
});
