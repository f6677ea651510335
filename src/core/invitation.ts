import { effect, signal } from '@preact/signals';
import { logger } from './log';

export interface Invitation {
  confid: string;
  password: string;
}

const KEY = 'invitation';
// Node.js, in which tests run, has no such store
const store = globalThis.sessionStorage as Storage | undefined;
const stored = store?.getItem(KEY);

/**
 * The invitation of the last opened link. It stays here until the user has signed in and the home page shows it, also if
 * the page is reloaded meanwhile. Example: Android closes it while the user reads the verification code in another app.
 */
export const invitation = signal<Invitation | undefined>(stored ? JSON.parse(stored) : undefined);
effect(() => {
  if (invitation.value) store?.setItem(KEY, JSON.stringify(invitation.value));
  else store?.removeItem(KEY);
});

/** Parses the parameter "arg" of an invitation link, which is Base64 of "number|password". */
export function readInvitation(arg: string): Invitation | undefined {
  try {
    const bytes = Uint8Array.from(atob(decodeURIComponent(arg).replace(/ /g, '+')), (char) =>
      char.charCodeAt(0),
    );
    const [confid = '', password = ''] = new TextDecoder('utf-8', { fatal: true }).decode(bytes).split('|');
    if (/^\d{1,20}$/.test(confid)) return { confid, password };
  } catch {}
  return undefined;
}

/** Stores the invitation of a link. Ignores links without a valid one. */
export function acceptLink(url: string) {
  const arg = /[?&]arg=([^&#]*)/.exec(url)?.[1];
  if (!arg) return;
  const found = readInvitation(arg);
  if (found) invitation.value = found;
  else logger('Invitation').warning('ignoring a link with an invalid invitation');
}

/** Stores the invitation in the page's URL, and removes it from there because it has a password. */
export function acceptLinkOfPage() {
  const url = new URL(location.href);
  if (!url.searchParams.has('arg')) return;
  acceptLink(url.href);
  url.searchParams.delete('arg');
  history.replaceState(history.state, '', url);
}
