import { application, hasHostApp } from '../host/channels';

/** Ends the process; a plain browser shows an empty page, since no page may close its window. */
export function exitApp() {
  if (hasHostApp) application.tell('exit', { code: 0 });
  else location.replace('about:blank');
}
