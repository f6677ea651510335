import { hostChannel } from '../host/channels';

const channel = hostChannel('systemBars');

/** Lets the icons of the system's bars stand out; a browser sees to that by itself. */
export const showSystemBars = (icons: 'dark' | 'light', navigationBar: string) =>
  channel.tell('show', { icons, navigationBar });
