import { hostChannel } from '../host/channels';

const channel = hostChannel('systemBars');

/** Sets the colours of the system's status bar and navigation bar. Does nothing without a host app. */
export const showSystemBars = (icons: 'dark' | 'light', navigationBar: string) =>
  channel.tell('show', { icons, navigationBar });
