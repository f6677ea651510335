import { AppConfig } from './AppConfig';
import { userDefault } from './UserDefault';

const RECORDINGS = '/stm/v1';
const AVATARS = '/stg/v1/avatars';

/** Players and pictures send no token of their own: it goes along as a cookie, to what they fetch alone. */
const setCookie = (path: string, token: string, more = '') => {
  // biome-ignore lint/suspicious/noDocumentCookie: not every browser has a cookie store
  document.cookie = `sessionid=${token}; path=${path}; secure; samesite=strict${more}`;
};

/** Where the service keeps something, and lets the browser fetch it; nothing for what lies elsewhere. */
function addressOf(server: string, path: string, file: string): string | undefined {
  const root = `${(server || location.origin).replace(/\/+$/, '')}${path}`;
  const address = new URL(root + file);
  if (!address.href.startsWith(new URL(`${root}/`).href)) return undefined;
  // On another server it is the host application that lets the browser in.
  if (address.origin === location.origin) setCookie(path, userDefault.sessionid.value ?? '');
  return address.href;
}

export const addressOfRecording = (filepath = '') => addressOf(AppConfig.media, RECORDINGS, filepath);
export const addressOfAvatar = (file: string) => addressOf(AppConfig.web, AVATARS, `/${file}`);

/** Nobody is let in for who has signed out. */
export const watchSignOut = () =>
  userDefault.sessionid.subscribe((token) => {
    if (!token) for (const path of [RECORDINGS, AVATARS]) setCookie(path, '', '; max-age=0');
  });
