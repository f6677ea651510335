import { EventBus } from './EventBus';
import { navigation } from './navigation';

/** The first script of this build; its name changes with what is in it. */
const ownScript = () => document.querySelector('script[src]')?.getAttribute('src') ?? '';

async function isOutdated(): Promise<boolean> {
  const reply = await fetch(location.pathname, { cache: 'no-store' }).catch(() => undefined);
  const start = (await reply?.text()) ?? '';
  return start.includes('id="launch"') && !start.includes(ownScript());
}

/**
 * The server may have got a newer build while this one runs, and code that was not loaded yet is gone with the old one.
 * Then the application starts anew, as soon as nothing is open that people would lose.
 */
export const followBuilds = () =>
  EventBus.on('codeMissing', async () => {
    const { length } = navigation.pages.value.filter(({ view }) => view.value);
    if (length === 1 && (await isOutdated())) location.reload();
  });
