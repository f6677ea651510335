import type { KeyValueStore } from '../core/Setting';

/** `npm start` and the tests serve the application on this machine. Only there can a URL name a sample user. */
export const isLocal = /^(localhost|127\.0\.0\.1|\[::1\])$/.test(location.hostname);

const parameters = new URLSearchParams(isLocal ? location.search : '');
/** The number of the sample user in `?as=3`. */
export const sampleUser = parameters.get('as');

/** What a plain browser stores. Each sample user has a store of their own, so that two windows can be two users. */
export const store: KeyValueStore = {
  getItem: (key) => localStorage.getItem(prefix + key),
  setItem: (key, value) => localStorage.setItem(prefix + key, value),
  removeItem: (key) => localStorage.removeItem(prefix + key),
};
const prefix = `tarsel.${sampleUser ?? ''}.`;
