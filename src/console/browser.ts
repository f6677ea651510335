import { userDefault } from '../core/UserDefault';
import { reload } from '../core/unload';
import { hostChannel } from '../host/channels';
import { followTranslation } from '../platform/web/translation';
import { sampleUser, store } from './store';

export { guardHistory } from '../platform/web/back';
export { isLocal, store } from './store';

/** In a browser, saving a file needs no permission. There are no contacts and no calendar. */
hostChannel('permissions', { request: ({ name }) => (name === 'storage' ? 'granted' : 'denied') });

const currentUser = () => `${userDefault.isFirstStart.value} ${userDefault.userid.value}`;

/** All windows of one browser share their settings. If another window changes the user, this one restarts. */
function followOtherWindows() {
  const before = currentUser();
  userDefault.open(store);
  if (currentUser() !== before) reload();
}
// A window with `?as=3` keeps its sample user, so it doesn't follow the others.
if (!sampleUser) window.addEventListener('storage', followOtherWindows);

followTranslation();
