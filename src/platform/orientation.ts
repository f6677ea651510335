import { hostChannel } from './channels';

/** `lock` with {landscape} allows both landscape ways or portrait up; a browser turns as it likes. */
export const orientation = hostChannel('orientation', { lock: () => undefined });
