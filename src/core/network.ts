import { computed, signal } from '@preact/signals';

type NetConnectionType = 'WIFI' | 'MOBILE' | 'NONE' | 'OTHER';

export const currentNetType = signal<NetConnectionType>('WIFI');
/** False if the device is offline. */
export const isNetworkAvailable = computed(() => currentNetType.value !== 'NONE');

const CONNECTION_TYPES: Record<string, NetConnectionType> = {
  wifi: 'WIFI',
  cellular: 'MOBILE',
  none: 'NONE',
};

/** Information about the network. Not all browsers have it. */
const connection = () =>
  (navigator as Navigator & { connection?: EventTarget & { type?: string } }).connection;

let reportedKind = '';

function updateNetworkState() {
  const kind = navigator.onLine ? (connection()?.type ?? 'wifi') : 'none';
  // the event "change" also comes for a new estimate of the speed, which must not undo `correctNetworkState`
  if (kind === reportedKind) return;
  reportedKind = kind;
  currentNetType.value = CONNECTION_TYPES[kind] ?? 'OTHER';
}

/**
 * Called when the service has responded to a request that was sent while the device was offline. Some TV boxes always report
 * that they are offline, because the system doesn't know the network of their provider.
 */
export function correctNetworkState() {
  if (!isNetworkAvailable.value) currentNetType.value = 'OTHER';
}

export function networkCheck() {
  updateNetworkState();
  for (const event of ['online', 'offline']) window.addEventListener(event, updateNetworkState);
  connection()?.addEventListener('change', updateNetworkState);
}
