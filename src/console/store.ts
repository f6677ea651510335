import type { KeyValueStore } from '../core/Setting';

/**
 * Whether the application is served from this machine, as by `npm start`. Only then can its URL sign in a sample user.
 */
export const isLocal = /^(localhost|127\.0\.0\.1|\[::1\])$/.test(location.hostname);

const parameters = new URLSearchParams(isLocal ? location.search : '');
/** The number of the sample user in `?as=3`. */
export const sampleUser = parameters.get('as');

/**
 * Stores the settings in a browser without a host app. Each sample user has their own, so that two can use one browser.
 */
export const store: KeyValueStore = {
  getItem: (key) => localStorage.getItem(prefix + key),
  setItem: (key, value) => localStorage.setItem(prefix + key, value),
  removeItem: (key) => localStorage.removeItem(prefix + key),
};
const prefix = `tarsel.${sampleUser ?? ''}.`;
