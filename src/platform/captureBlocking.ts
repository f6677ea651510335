import { hostChannel } from '../host/channels';

const channel = hostChannel('captureBlocking');

/** Prevents screenshots. A plain browser can't do that. */
export const blockCapture = (blocked: boolean) => channel.tell('set', { blocked });
