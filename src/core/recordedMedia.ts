import { AppConfig } from './AppConfig';
import { userDefault } from './UserDefault';

const PATH = '/stm/v1';

/** Players send no token of their own: it goes along as a cookie, to recorded media alone. */
const setCookie = (token: string, more = '') => {
  // biome-ignore lint/suspicious/noDocumentCookie: not every browser has a cookie store
  document.cookie = `sessionid=${token}; path=${PATH}; secure; samesite=strict${more}`;
};

/** Where a player finds a recording, and is let in; nothing for what lies elsewhere. */
export function addressOfRecording(filepath = ''): string | undefined {
  const root = `${(AppConfig.media || location.origin).replace(/\/+$/, '')}${PATH}`;
  const address = new URL(root + filepath);
  if (!address.href.startsWith(new URL(`${root}/`).href)) return undefined;
  // On another server it is the host application that lets players in.
  if (address.origin === location.origin) setCookie(userDefault.sessionid.value ?? '');
  return address.href;
}

/** Nobody is let in for who has signed out. */
export const watchSignOut = () =>
  userDefault.sessionid.subscribe((token) => token || setCookie('', '; max-age=0'));
