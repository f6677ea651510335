import { hostChannel } from '../host/channels';

const channel = hostChannel('orientation');

/** Sets the allowed screen orientations. A plain browser ignores this. */
export const allowOrientation = (orientations: { landscape: boolean; portrait: boolean }) =>
  channel.tell('lock', orientations);
