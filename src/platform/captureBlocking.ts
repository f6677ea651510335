import { hostChannel } from '../host/channels';

const channel = hostChannel('captureBlocking');

/** Prevents or allows screenshots. Does nothing without a host app. */
export const blockCapture = (blocked: boolean) => channel.tell('set', { blocked });
