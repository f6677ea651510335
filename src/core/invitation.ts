import { computed, effect } from '@preact/signals';
import { clock } from './clock';
import { logger } from './log';
import { type KeyValueStore, plain, Setting } from './Setting';
import { userDefault } from './UserDefault';

export interface Invitation {
  confid: string;
  password: string;
}

/** After this time, someone else may use the device. Signing in takes only some minutes. */
const MAX_AGE_MS = 30 * 60_000;

/** The parameter "arg" of the last opened invitation link. */
const openedLink = new Setting('invitation', plain<string | undefined>(''), undefined);

/** The invitation of the last opened link. It stays here until the user has signed in and the home page shows it. */
export const invitation = computed(() => readInvitation(openedLink.value ?? ''));
export const forgetInvitation = () => openedLink.clear();

/**
 * Keeps the invitation in `store` if the page is reloaded before the user has signed in. Example: Android closes the page
 * while the user reads the verification code in another app.
 */
export function keepInvitation(store: KeyValueStore) {
  openedLink.open(store);
  effect(() => {
    const isWaitingForSignIn = openedLink.value && !userDefault.loginState.value;
    return isWaitingForSignIn ? clock.after(MAX_AGE_MS, forgetInvitation) : undefined;
  });
}

/** Parses the parameter "arg" of an invitation link, which is Base64 of "number|password". */
function readInvitation(arg: string): Invitation | undefined {
  try {
    const bytes = Uint8Array.from(atob(decodeURIComponent(arg).replace(/ /g, '+')), (char) =>
      char.charCodeAt(0),
    );
    const [confid = '', password = ''] = new TextDecoder('utf-8', { fatal: true }).decode(bytes).split('|');
    if (/^\d{1,20}$/.test(confid)) return { confid, password };
  } catch {}
  return undefined;
}

/** Returns the invitation of the first link in a text. Other parameters or words may follow it. */
export const findInvitation = (text: string) =>
  readInvitation(/\b(?:uuid|arg)=([\w%+/=-]+)/.exec(text)?.[1] ?? '');

/** Stores the invitation of a link. Ignores links without a valid one. */
export function acceptLink(url: string) {
  const arg = /[?&]arg=([^&#]*)/.exec(url)?.[1];
  if (!arg) return;
  if (!readInvitation(arg)) return logger('Invitation').warning('ignoring a link with an invalid invitation');
  // otherwise nothing would happen if the user opens the same link again after an error
  forgetInvitation();
  openedLink.value = arg;
}

/** Stores the invitation in the page's URL, and removes it from there because it has a password. */
export function acceptLinkOfPage() {
  const url = new URL(location.href);
  if (!url.searchParams.has('arg')) return;
  acceptLink(url.href);
  url.searchParams.delete('arg');
  history.replaceState(history.state, '', url);
}
