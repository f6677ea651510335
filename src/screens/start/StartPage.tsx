import { useEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { homeOrSignInPage } from '../login/pushToWelcomeLogin';

const MIN_VISIBLE_MS = 1000;

/** The time since the page became visible, in milliseconds. */
function visibleTime() {
  const [paint] = performance.getEntriesByName('first-contentful-paint');
  return paint ? clock.elapsed() - paint.startTime : 0;
}

const nextRoute = () => (userDefault.isFirstStart.value ? '/firstPreview' : homeOrSignInPage());

/**
 * The launch page. `index.html` has already painted it. After a second, the introduction, the home page or the sign-in
 * page replaces it. Pages that the host app has opened over it stay open.
 */
export default function StartPage({ page }: { page: Page<'/init'> }) {
  useEffect(() => {
    navigation.prepare(nextRoute());
    clock.after(
      clock.pause(MIN_VISIBLE_MS - visibleTime()),
      () => navigation.replace(page, nextRoute()),
      page.signal,
    );
  }, [page]);
  return null;
}
