import type { DeviceInfo } from '../core/SystemTool';
import { hostChannel } from '../host/channels';

const MACHINE = 'tarsel-machine';

/** A plain browser has no id of its own: one is made once and kept beside the settings, which signing out clears. */
function machineId(): string {
  const id = localStorage.getItem(MACHINE) ?? `web-${Math.random().toString(36).slice(2, 12)}`;
  localStorage.setItem(MACHINE, id);
  return id;
}

const channel = hostChannel('device', {
  getDeviceInfo: (): DeviceInfo => ({ manufacturer: 'WEB', model: 'Browser', sdkInt: 30, id: machineId() }),
});

export const getDeviceInfo = () => channel.call<DeviceInfo>('getDeviceInfo');
