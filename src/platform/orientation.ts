import { hostChannel } from '../host/channels';

const channel = hostChannel('orientation');

/** How the device may be held: both landscape ways, upright, or as people like. A browser turns by itself. */
export const allowOrientation = (ways: { landscape: boolean; portrait: boolean }) =>
  channel.tell('lock', ways);
