import { signal } from '@preact/signals';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import { hostChannel } from '../host/channels';

/** A folder of files that only signed-in users can load. */
interface Folder {
  server: 'media' | 'web';
  path: string;
}
const RECORDINGS: Folder = { server: 'media', path: '/stm/v1' };
const AVATARS: Folder = { server: 'web', path: '/stg/v1/avatars' };

const folderUrl = ({ server, path }: Folder) => new URL((AppConfig[server] || location.origin) + path);
const isSameOrigin = (folder: Folder) => folderUrl(folder).origin === location.origin;

/** Images and players can't send a header with the token, so they need a cookie. It is only sent to this folder. */
const cookieFor = (folder: Folder, token: string) =>
  `sessionid=${token}; path=${folder.path}; secure; samesite=${isSameOrigin(folder) ? 'strict' : 'none'}${token ? '' : '; max-age=0'}`;

function setCookie(folder: Folder, token = '') {
  // biome-ignore lint/suspicious/noDocumentCookie: some browsers have no cookie store
  document.cookie = cookieFor(folder, token);
}

/**
 * Only the host app can set a cookie for another origin. It gets those for this origin as well, because it needs the
 * token for requests of its own.
 */
const cookies = hostChannel('cookies');
/** The token in the cookies that the host app has set. */
const tokenInCookies = signal<string>();

/** Returns the URL of a file, or `undefined` if its path leads to another folder. */
function fileUrl(folder: Folder, file: string): string | undefined {
  const root = folderUrl(folder).href;
  const url = new URL(root + file);
  if (!url.href.startsWith(`${root}/`)) return undefined;
  if (isSameOrigin(folder)) setCookie(folder, userDefault.sessionid.value);
  return url.href;
}

export const recordingUrl = (filepath = '') => fileUrl(RECORDINGS, filepath);

/** Returns `undefined` until the cookie is set, because browsers don't reload an image that was rejected. */
export const avatarUrl = (file: string) =>
  isSameOrigin(AVATARS) || tokenInCookies.value === userDefault.sessionid.value
    ? fileUrl(AVATARS, `/${file}`)
    : undefined;

/** Updates the cookies whenever the token changes. */
export const syncCookies = () =>
  userDefault.sessionid.subscribe(async (token = '') => {
    const folders = [RECORDINGS, AVATARS];
    if (!token) for (const folder of folders.filter(isSameOrigin)) setCookie(folder);
    await Promise.all(
      folders.map((folder) =>
        cookies.callAndWait('set', { address: folderUrl(folder).href, cookie: cookieFor(folder, token) }),
      ),
    );
    tokenInCookies.value = token;
  });
