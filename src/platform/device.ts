import { hostChannel } from '../host/channels';

const ID_KEY = 'tarsel-machine';

/**
 * Without a host app, the device has a random id. It isn't stored with the settings, because signing out clears those.
 */
function browserId(): string {
  const id = localStorage.getItem(ID_KEY) ?? `web-${Math.random().toString(36).slice(2, 12)}`;
  localStorage.setItem(ID_KEY, id);
  return id;
}

/**
 * The Android API level that a browser reports: the one in `?level=27`, or else 26. From 27 on, the host app would draw
 * the toolbar of the whiteboard.
 */
const apiLevel = () => Number(new URLSearchParams(location.search).get('level')) || 26;

const channel = hostChannel('device', {
  getDeviceInfo: () => ({ manufacturer: 'WEB', model: 'Browser', sdkInt: apiLevel(), id: browserId() }),
});

export const getDeviceInfo = () => channel.call('getDeviceInfo');
