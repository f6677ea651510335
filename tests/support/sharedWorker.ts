import { setMaxListeners } from 'node:events';
import { afterAll, vi } from 'vitest';
import { clock } from '../../src/core/clock';
import { DeviceClass, deviceClass } from '../../src/core/screen';
import { session } from '../../src/core/session';

// a meeting has many abort listeners, and Node would warn about more than ten
setMaxListeners(100);

// the time zone of the device
process.env.TZ = 'Asia/Shanghai';

// the test files of a worker share their modules, so each has to restore the global state
afterAll(() => {
  clock.use();
  deviceClass.value = DeviceClass.phone;
  session.signOut();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});
