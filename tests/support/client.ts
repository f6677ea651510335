import { afterAll, beforeAll } from 'vitest';
import { type Service, startService } from '../../service/Service';
import { dev } from '../../service/testing';
import { AppConfig } from '../../src/core/AppConfig';
import { getSystemInfoModel, systemInfoModel } from '../../src/core/SystemTool';
import { session } from '../../src/core/session';
import { userDefault } from '../../src/core/UserDefault';

/** Returns a replacement for `localStorage`. */
export function memoryStore() {
  const stored = new Map<string, string>();
  return {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  };
}

/** Starts a local service for the tests of one file, and lets the client code use it. */
export function useService() {
  let service: Service;

  beforeAll(async () => {
    service = await startService();
    AppConfig.api = service.url;
    userDefault.open(memoryStore());
  });
  afterAll(() => service.close());

  const callDev = (path: string, body?: object) => dev(service, path, body);

  return {
    get url() {
      return service.url;
    },
    get service() {
      return service;
    },
    dev: callDev,
    /** Signs in a sample user, counted from 1, on a separate device. */
    async signIn(as: number) {
      session.signOut();
      const device = { manufacturer: 'TEST', model: 'Box', sdkInt: 30, id: `machine-${as}` };
      systemInfoModel.value = getSystemInfoModel(device);
      userDefault.saveLoginInfo(await callDev(`user?as=${as}`));
    },
    /** Sets the response to the next request whose path ends with `path`. */
    reply: (path: string, status: number, body: unknown, delay = 0) =>
      callDev('reply', { path, status, body, delay }),
  };
}
