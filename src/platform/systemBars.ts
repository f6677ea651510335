import { hostChannel } from '../host/channels';

const channel = hostChannel('systemBars');

/** Sets the colours of the system's status bar and navigation bar. A plain browser ignores this. */
export const showSystemBars = (icons: 'dark' | 'light', navigationBar: string) =>
  channel.tell('show', { icons, navigationBar });
