import { navigation } from '../../core/navigation';

/**
 * Lets the browser's back button go one step back in the application. For this, one extra entry is added to the browser's
 * history, and after each Back the browser goes forward to it again. It is added at the first touch or key, because browsers
 * skip entries that a page has added without user input.
 */
export function guardHistory() {
  const addEntry = () => {
    for (const event of ['pointerup', 'keydown']) removeEventListener(event, addEntry, true);
    history.pushState('guard', '');
  };
  if (history.state !== 'guard')
    for (const event of ['pointerup', 'keydown']) addEventListener(event, addEntry, true);
  addEventListener('popstate', ({ state }) => {
    if (state === 'guard') return;
    history.forward();
    navigation.back();
  });
}
