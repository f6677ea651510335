import { computed, signal } from '@preact/signals';
import { clock } from './clock';
import { EventBus } from './EventBus';
import { whenever } from './lifetime';
import { navigation } from './navigation';

/** The first script of this build; its name changes with what is in it. */
const ownScript = () => document.querySelector('script[src]')?.getAttribute('src') ?? '';

async function hasNewer(): Promise<boolean> {
  const start = await fetch(location.pathname, { cache: 'no-store' })
    .then((reply) => reply.text())
    .catch(() => '');
  return start.includes('id="launch"') && !start.includes(ownScript());
}

/** Who comes back from a meeting reads why, and the service is still to hear that they have left. */
const AT_REST = 1000;

/**
 * The server may have got a newer build while this one runs, and code that was not loaded yet is gone with the old one.
 * Then the application starts anew, as soon as nothing is open that people would lose.
 */
export function followBuilds() {
  const isOutdated = signal(false);
  EventBus.on('codeMissing', async () => {
    if (!isOutdated.value && (await hasNewer())) isOutdated.value = true;
  });
  const mayStartAnew = computed(
    () => isOutdated.value && navigation.pages.value.filter(({ view }) => view.value).length < 2,
  );
  whenever(mayStartAnew, (meanwhile) => {
    clock.after(clock.pause(AT_REST), () => location.reload(), meanwhile);
  });
}
