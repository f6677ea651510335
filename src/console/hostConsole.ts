import { clock } from '../core/clock';
import { navigation } from '../core/navigation';
import { userDefault } from '../core/UserDefault';
import { application, handleCall, hostChannel, simulatedCalls } from '../host/channels';
import { logLines } from '../platform/fileLog';
import { startServices } from '../screens/start/startUp';
import { disableTimers } from '../ui/focus/reactionTime';
import { look } from '../ui/focus/scopes';
import { showAlert } from '../ui/overlays/alerts';
import { permissions, readCalendar } from './device';
import { sampleUser } from './store';

const parameters = new URLSearchParams(location.search);
if (parameters.has('hurry')) clock.hurry();
if (parameters.get('hurry') === 'blindly') disableTimers();

/** Applies `?theme=` and signs in the sample user of `?as=`. Returns whether a user is signed in. */
export async function applyParameters(): Promise<boolean> {
  const theme = parameters.get('theme');
  if (theme) userDefault.isDarkTheme.value = theme === 'dark';
  if (!sampleUser) return false;
  const reply = await fetch(`/dev/user?as=${encodeURIComponent(sampleUser)}`);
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

hostChannel('application', {
  back: () => navigation.pages.value.slice(-1)[0]?.close(),
  signInListBack: () => navigation.back(),
  /**
   * Accepts the call, like a host app with its own whiteboard toolbar. From `?level=27` on, the application hides its
   * own.
   */
  gotoShare: () => {},
});

const host = {
  /** Calls a method of the application, as the host app does. */
  call: (method: string, args?: unknown) => handleCall(method, args),
  /** Opens a route, as the host app does. Resolves to its result. */
  open: (name: string, args?: unknown) => handleCall('openRoute', { name, arguments: args }),
  /** Sends an event, as the host app does. Example: `host.event('link', 'example://join?arg=...')` */
  event: (name: string, value?: unknown) => application.emit(name, value),
  /** The calls that the application made to the host app, newest last. */
  calls: simulatedCalls,
  log: logLines,
  look,
  /** The user's response to each permission request. Set one to "denied" or "permanentlyDenied". */
  permissions,
  /** The entries of the simulated calendar. */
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
