import type { BrowserCommand } from 'vitest/node';
import type { Service } from '../../service/Service.ts';
import { load } from './load.ts';

const running = new Map<string, Service>();

/** Lets tests that run in the browser start and stop a local service. */
export const serviceCommands = {
  startService: (async () => {
    const { startService } =
      await load<typeof import('../../service/Service.ts')>('../../service/Service.ts');
    const service = await startService();
    running.set(service.url, service);
    return service.url;
  }) satisfies BrowserCommand<[]>,

  stopService: (async (_, url) => {
    await running.get(url)?.close();
    running.delete(url);
  }) satisfies BrowserCommand<[url: string]>,
};

declare module 'vitest/browser' {
  interface BrowserCommands {
    startService(): Promise<string>;
    stopService(url: string): Promise<void>;
  }
}
