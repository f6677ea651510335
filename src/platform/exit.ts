import { application, hasHost } from '../host/channels';

/** Ends the process; a plain browser shows an empty page, since no page may close its window. */
export function exitApp() {
  if (hasHost) application.tell('exit', { code: 0 });
  else location.replace('about:blank');
}
