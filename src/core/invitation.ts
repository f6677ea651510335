import { signal } from '@preact/signals';
import { logger } from './log';

export interface Invitation {
  confid: string;
  password: string;
}

/** An invitation that came by link and waits until the privacy terms were agreed to and somebody is signed in. */
export const invitation = signal<Invitation | undefined>(undefined);

/** Reads the "arg" of an invitation link: Base64 of "number|password". */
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

/** Keeps the invitation of a link, if it has one; a broken one changes nothing. */
export function acceptLink(address: string) {
  const arg = /[?&]arg=([^&#]*)/.exec(address)?.[1];
  if (!arg) return;
  const found = readInvitation(arg);
  if (found) invitation.value = found;
  else logger('Invitation').warning('a link with an unreadable invitation was ignored');
}

/** The invitation that the application was opened with; it holds a password and leaves the address. */
export function acceptLinkOfAddress() {
  const address = new URL(location.href);
  if (!address.searchParams.has('arg')) return;
  acceptLink(address.href);
  address.searchParams.delete('arg');
  history.replaceState(history.state, '', address);
}
