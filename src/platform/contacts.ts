import { hostChannel } from '../host/channels';

const channel = hostChannel('contacts');

/** Without an address book nobody is invited from one. */
export const hasContacts = () => channel.answers('getContacts');

/** The device's whole address book; fails when it can't be read. People are asked for the permission before. */
export const getContacts = () => channel.call('getContacts');
