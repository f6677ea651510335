import type { MediaRelay } from './MediaRelay';
import { startThread } from './startThread';

/** The relay as it is called from the service's thread: calls arrive in their order. */
export type RemoteRelay = {
  [Name in keyof MediaRelay]: (
    ...args: Parameters<MediaRelay[Name]>
  ) => Promise<Awaited<ReturnType<MediaRelay[Name]>>>;
};

type Message = { speaking: string[] } | { id: number; answer: unknown };

export function startRelay(onSpeaking: (producerIds: string[]) => void) {
  const worker = startThread(new URL('./thread.ts', import.meta.url));
  const waiting = new Map<number, (answer: unknown) => void>();
  let calls = 0;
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
  /** Node crashes when a packet arrives for a thread that is being ended. */
  const stop = async () => {
    await relay.close();
    await worker.terminate();
  };
  return { relay, stop };
}
