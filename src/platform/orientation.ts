import { hostChannel } from '../host/channels';

const channel = hostChannel('orientation');

/** Sets the allowed screen orientations. Does nothing without a host app. */
export const allowOrientation = (orientations: { landscape: boolean; portrait: boolean }) =>
  channel.tell('lock', orientations);
