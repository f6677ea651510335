import { signal } from '@preact/signals';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import { hostChannel } from '../host/channels';

/** What the service keeps below a path of one of its servers. */
interface Served {
  server: 'media' | 'web';
  path: string;
}
const RECORDINGS: Served = { server: 'media', path: '/stm/v1' };
const AVATARS: Served = { server: 'web', path: '/stg/v1/avatars' };

const addressOf = ({ server, path }: Served) => new URL((AppConfig[server] || location.origin) + path);
const isHere = (served: Served) => addressOf(served).origin === location.origin;

/** Players and pictures send no token of their own: it goes along as a cookie, to what they fetch alone. */
const cookieOf = ({ path }: Served, token: string, site: 'strict' | 'none') =>
  `sessionid=${token}; path=${path}; secure; samesite=${site}${token ? '' : '; max-age=0'}`;

function setCookie(served: Served, token = '') {
  // biome-ignore lint/suspicious/noDocumentCookie: not every browser has a cookie store
  document.cookie = cookieOf(served, token, 'strict');
}

/** On another server it is the host application that lets the browser in. */
const cookies = hostChannel('cookies');
/** For whom it has done so. */
const letIn = signal<string>();

/** The address of a file, and nothing for what lies elsewhere. */
function addressIn(served: Served, file: string): string | undefined {
  const root = addressOf(served).href;
  const address = new URL(root + file);
  if (!address.href.startsWith(`${root}/`)) return undefined;
  if (isHere(served)) setCookie(served, userDefault.sessionid.value);
  return address.href;
}

export const addressOfRecording = (filepath = '') => addressIn(RECORDINGS, filepath);

/** Nothing until the browser is let in: a picture that was refused is not asked for again. */
export const addressOfAvatar = (file: string) =>
  isHere(AVATARS) || letIn.value === userDefault.sessionid.value ? addressIn(AVATARS, `/${file}`) : undefined;

/** Lets in whoever is signed in, and nobody for who has signed out. */
export const watchSession = () =>
  userDefault.sessionid.subscribe(async (token = '') => {
    const served = [RECORDINGS, AVATARS];
    if (!token) for (const here of served.filter(isHere)) setCookie(here);
    const elsewhere = served.filter((one) => !isHere(one));
    await Promise.all(
      elsewhere.map((one) =>
        cookies.settled('set', { address: addressOf(one).href, cookie: cookieOf(one, token, 'none') }),
      ),
    );
    letIn.value = token;
  });
