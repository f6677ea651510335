import { application, hasHostApp } from '../host/channels';

/** Ends the host app. Without one, shows an empty page, because a page can't close its window. */
export function exitApp() {
  if (hasHostApp) application.tell('exit', { code: 0 });
  else location.replace('about:blank');
}
