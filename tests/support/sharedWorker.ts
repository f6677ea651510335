import { setMaxListeners } from 'node:events';
import { afterAll, vi } from 'vitest';
import { clock } from '../../src/core/clock';
import { DeviceClass, deviceClass } from '../../src/core/screen';

/** Node takes more than ten for a mistake; a meeting's life ends many things. */
setMaxListeners(100);

/** A worker loads modules once for all of its files: the next one finds what they all share as it was. */
afterAll(() => {
  clock.use();
  deviceClass.value = DeviceClass.phone;
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});
