import { userDefault } from '../core/UserDefault';
import { hostChannel } from '../host/channels';
import { sampleUser, store } from './store';

export { guardHistory } from '../platform/web/back';
export { isLocal, store } from './store';

/** Saving a file needs no permission in a browser. */
hostChannel('permissions', { request: ({ name }) => (name === 'storage' ? 'granted' : 'denied') });

const currentUser = () => `${userDefault.isFirstStart.value} ${userDefault.userid.value}`;

/** All windows of one browser share their settings. If another window changes the user, this one restarts. */
function followOtherWindows() {
  const before = currentUser();
  userDefault.open(store);
  if (currentUser() !== before) location.reload();
}
// The sample user of a window comes from its URL and doesn't change.
if (!sampleUser) window.addEventListener('storage', followOtherWindows);
