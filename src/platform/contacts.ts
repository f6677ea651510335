import { hostChannel } from '../host/channels';

const channel = hostChannel('contacts');

/** False in a browser without a host app, which has no address book. */
export const hasContacts = () => channel.supports('getContacts');

/** Returns the whole address book. Throws if it can't be read. Request the permission before. */
export const getContacts = () => channel.call('getContacts');
