import type { KeyValueStore } from '../../core/Setting';
import { startServices } from '../../core/startUp';
import { userDefault } from '../../core/UserDefault';
import { logLines } from '../../platform/fileLog';
import { application, askedOfHost, callOfHost } from '../channels';

export { guardHistory } from '../../platform/web/back';

/** What only a plain browser offers: parameters of the address, and a console in the host's place. */
const address = new URLSearchParams(location.search);

/** Every sample user named by `?as=N` has settings of their own, so that two windows are two people. */
export function storeOfAddress(): KeyValueStore {
  const prefix = `tarsel.${address.get('as') ?? ''}.`;
  return {
    getItem: (key) => localStorage.getItem(prefix + key),
    setItem: (key, value) => localStorage.setItem(prefix + key, value),
    removeItem: (key) => localStorage.removeItem(prefix + key),
  };
}

/** `?theme=dark` or `light`, and `?as=3`: the consent given and the sample user signed in. Answers whether one is. */
export async function applyAddress(): Promise<boolean> {
  const theme = address.get('theme');
  if (theme) userDefault.isDarkTheme.value = theme === 'dark';
  const as = address.get('as');
  if (!as) return false;
  const reply = await fetch(`/dev/user?as=${encodeURIComponent(as)}`);
  if (!reply.ok) return false;
  userDefault.saveLoginInfo(await reply.json());
  userDefault.isFirstStart.value = false;
  await startServices();
  return true;
}

const host = {
  /** Calls the application as the host does. */
  call: (method: string, args?: unknown) => callOfHost(method, args),
  /** Opens a route as the host does and answers its result. */
  open: (name: string, args?: unknown) => callOfHost('openRoute', { name, arguments: args }),
  /** Sends an event as the host does: a link that the application was opened with again. */
  event: (name: string, value?: unknown) => application.emit(name, value),
  /** What the application asked of the host. */
  calls: askedOfHost,
  log: logLines,
};
export type HostConsole = typeof host;

declare global {
  interface Window {
    host?: HostConsole;
  }
}

window.host = host;
window.addEventListener('keydown', async (event) => {
  if (event.key !== '`' || !event.ctrlKey) return;
  event.preventDefault();
  (await import('./hostPanel')).toggle(host);
});
