import { useEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { firstSignInPage } from '../login/pushToWelcomeLogin';

const SHOWN = 1000;

/** How long people have seen it. */
function seen() {
  const [paint] = performance.getEntriesByName('first-contentful-paint');
  return paint ? clock.elapsed() - paint.startTime : 0;
}

function next() {
  if (userDefault.isFirstStart.value) return '/firstPreview';
  return userDefault.loginState.value ? '/bottomTabbar' : firstSignInPage();
}

/**
 * The launch page, which `index.html` has painted; after a second it makes way for the introduction, the home page or
 * the sign-in. What the host has opened meanwhile stays.
 */
export default function StartPage({ page }: { page: Page<'/init'> }) {
  useEffect(() => {
    navigation.prepare(next());
    clock.after(clock.pause(SHOWN - seen()), () => navigation.replace(page, next()), page.signal);
  }, [page]);
  return null;
}
