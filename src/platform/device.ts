import { hostChannel } from '../host/channels';

const ID_KEY = 'tarsel-machine';

/** A plain browser gets a random id. It isn't one of the settings, because signing out clears those. */
function browserId(): string {
  const id = localStorage.getItem(ID_KEY) ?? `web-${Math.random().toString(36).slice(2, 12)}`;
  localStorage.setItem(ID_KEY, id);
  return id;
}

/** The simulated API level is the one in `?level=27`, or the last one that needs no whiteboard toolbar of a host app. */
const apiLevel = () => Number(new URLSearchParams(location.search).get('level')) || 26;

const channel = hostChannel('device', {
  getDeviceInfo: () => ({ manufacturer: 'WEB', model: 'Browser', sdkInt: apiLevel(), id: browserId() }),
});

export const getDeviceInfo = () => channel.call('getDeviceInfo');
