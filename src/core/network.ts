import { signal } from '@preact/signals';

type NetConnectionType = 'WIFI' | 'MOBILE' | 'NONE' | 'OTHER';

export const currentNetType = signal<NetConnectionType>('WIFI');
/** False if the device is offline. */
export const isNetworkAvailable = signal(true);

const CONNECTION_TYPES: Record<string, NetConnectionType> = {
  wifi: 'WIFI',
  cellular: 'MOBILE',
  none: 'NONE',
};

/** Information about the network. Not all browsers have it. */
const connection = () =>
  (navigator as Navigator & { connection?: EventTarget & { type?: string } }).connection;

function updateNetworkState() {
  const kind = navigator.onLine ? (connection()?.type ?? 'wifi') : 'none';
  currentNetType.value = CONNECTION_TYPES[kind] ?? 'OTHER';
  isNetworkAvailable.value = kind !== 'none';
}

export function networkCheck() {
  updateNetworkState();
  for (const event of ['online', 'offline']) window.addEventListener(event, updateNetworkState);
  connection()?.addEventListener('change', updateNetworkState);
}
