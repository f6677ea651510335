import type { Worker } from 'node:worker_threads';
import type { MediaRelay } from './MediaRelay';
import { startThread } from './startThread';

/** The relay as it is called from the service's thread: calls arrive in their order. */
export type RemoteRelay = {
  [Name in keyof MediaRelay]: (
    ...args: Parameters<MediaRelay[Name]>
  ) => Promise<Awaited<ReturnType<MediaRelay[Name]>>>;
};

type Message = { speaking: string[] } | { id: number; answer: unknown };

/** Threads whose relay has nothing left to do: the next one needs no new thread, which takes a second. */
const idle: Worker[] = [];
/** Counts on from one relay of a thread to the next: what the last one was late to answer is nobody's answer. */
let calls = 0;

export function startRelay(onSpeaking: (producerIds: string[]) => void) {
  const worker = idle.pop() ?? startThread(new URL('./thread.ts', import.meta.url));
  worker.ref();
  const waiting = new Map<number, (answer: unknown) => void>();
  worker.on('message', (message: Message) => {
    if ('speaking' in message) return onSpeaking(message.speaking);
    waiting.get(message.id)?.(message.answer);
    waiting.delete(message.id);
  });
  const call = (name: string, args: unknown[]) =>
    new Promise((answer) => {
      const id = ++calls;
      waiting.set(id, answer);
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
    idle.push(worker);
  };
  return { relay, stop };
}
