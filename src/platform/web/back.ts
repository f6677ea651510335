import { navigation } from '../../core/navigation';

/**
 * The browser's Back becomes a step back in the application. The history holds one guard entry, made at the
 * first tap or key (a browser leaves the site past entries that came without one), and returned to after each Back.
 */
export function guardHistory() {
  const guard = () => {
    for (const event of ['pointerup', 'keydown']) removeEventListener(event, guard, true);
    history.pushState('guard', '');
  };
  if (history.state !== 'guard')
    for (const event of ['pointerup', 'keydown']) addEventListener(event, guard, true);
  addEventListener('popstate', ({ state }) => {
    if (state === 'guard') return;
    history.forward();
    navigation.back();
  });
}
