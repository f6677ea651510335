import { hostChannel } from '../host/channels';

const channel = hostChannel('captureBlocking');

/** While blocked, the device takes no pictures of the screen; a plain browser always can. */
export const blockCapture = (blocked: boolean) => channel.tell('set', { blocked });
