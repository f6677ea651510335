import type { Worker } from 'node:worker_threads';
import type { MediaRelay } from './MediaRelay';
import { startThread } from './startThread';

/** Calls the methods of a `MediaRelay` that runs in a worker thread. Calls are processed in order. */
export type RemoteRelay = {
  [Name in keyof MediaRelay]: (
    ...args: Parameters<MediaRelay[Name]>
  ) => Promise<Awaited<ReturnType<MediaRelay[Name]>>>;
};

type Message = { speaking: string[] } | { id: number; result: unknown };

/** Unused threads. They are kept, because a new one takes a second to start. */
const idleThreads: Worker[] = [];
/** Shared by all relays, so that a late result of a previous relay isn't assigned to a new call. */
let callCount = 0;

export function startRelay(onSpeaking: (producerIds: string[]) => void) {
  const worker = idleThreads.pop() ?? startThread(new URL('./thread.ts', import.meta.url));
  worker.ref();
  const pending = new Map<number, (result: unknown) => void>();
  worker.on('message', (message: Message) => {
    if ('speaking' in message) return onSpeaking(message.speaking);
    pending.get(message.id)?.(message.result);
    pending.delete(message.id);
  });
  const call = (name: string, args: unknown[]) =>
    new Promise((resolve) => {
      const id = ++callCount;
      pending.set(id, resolve);
      worker.postMessage({ id, name, args });
    });
  const relay = new Proxy({} as RemoteRelay, {
    get:
      (_, name: string) =>
      (...args: unknown[]) =>
        call(name, args),
  });
  const stop = async () => {
    await relay.close();
    worker.removeAllListeners('message').unref();
    idleThreads.push(worker);
  };
  return { relay, stop };
}
