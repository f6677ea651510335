import { clock } from '../core/clock';
import { navigation } from '../core/navigation';
import { userDefault } from '../core/UserDefault';
import { application, askedOfHost, callOfHost, hostChannel } from '../host/channels';
import { logLines } from '../platform/fileLog';
import { startServices } from '../screens/start/startUp';
import { look } from '../ui/focus/scopes';
import { disableTimers } from '../ui/focus/sight';
import { showAlert } from '../ui/overlays/alerts';
import { permissions, readCalendar, storeOfAddress } from './device';

export { guardHistory } from '../platform/web/back';
export { storeOfAddress };

/** What only a plain browser offers: parameters of the address, and a console in the host's place. */
const address = new URLSearchParams(location.search);
if (address.has('hurry')) clock.hurry();
if (address.get('hurry') === 'blindly') disableTimers();

/** `?theme=dark` or `light`, and `?as=3`: the consent given and the sample user signed in. Answers whether one is. */
export async function applyAddress(): Promise<boolean> {
  const theme = address.get('theme');
  if (theme) userDefault.isDarkTheme.value = theme === 'dark';
  const as = address.get('as');
  if (!as) return false;
  const reply = await fetch(`/dev/user?as=${encodeURIComponent(as)}`);
  if (!reply.ok) return false;
  const { msg, ...user } = await reply.json();
  if (!user.id) {
    void showAlert({ title: msg, confirm: '确定' });
    return false;
  }
  userDefault.saveLoginInfo(user);
  userDefault.isFirstStart.value = false;
  await startServices();
  return true;
}

const who = () => `${userDefault.isFirstStart.value} ${userDefault.userid.value}`;

/** The windows of one browser share what is stored: what changes in one holds in all, and who uses it starts anew. */
function followOtherWindows() {
  const before = who();
  userDefault.open(storeOfAddress());
  if (who() !== before) location.reload();
}
// A sample user is signed in by the address of each window.
if (!address.has('as')) window.addEventListener('storage', followOtherWindows);

hostChannel('application', {
  /** Takes back the screen that it gave to a page. */
  back: () => navigation.pages.value.slice(-1)[0]?.close(),
  signInListBack: () => navigation.back(),
  /** From `?level=27` on its toolbar is played as well. */
  gotoShare: () => {},
});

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
  look,
  /** What people answer when a permission is asked for; set one to "denied" or "permanentlyDenied". */
  permissions,
  /** The entries of the device's calendar. */
  get calendar() {
    return readCalendar();
  },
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
