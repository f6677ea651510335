import { hostChannel } from '../host/channels';

const MACHINE = 'tarsel-machine';

/** A plain browser has no id of its own: one is made once and kept beside the settings, which signing out clears. */
function machineId(): string {
  const id = localStorage.getItem(MACHINE) ?? `web-${Math.random().toString(36).slice(2, 12)}`;
  localStorage.setItem(MACHINE, id);
  return id;
}

/** `?level=27` in the address, else the newest at which the application draws everything itself. */
const level = () => Number(new URLSearchParams(location.search).get('level')) || 26;

const channel = hostChannel('device', {
  getDeviceInfo: () => ({ manufacturer: 'WEB', model: 'Browser', sdkInt: level(), id: machineId() }),
});

export const getDeviceInfo = () => channel.call('getDeviceInfo');
