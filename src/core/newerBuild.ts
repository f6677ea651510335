import { computed, signal } from '@preact/signals';
import { whileTrue } from './abortSignals';
import { clock } from './clock';
import { EventBus } from './EventBus';
import { navigation } from './navigation';

/** The first script of this build; its name changes with what is in it. */
const ownScript = () => document.querySelector('script[src]')?.getAttribute('src') ?? '';

async function hasNewer(): Promise<boolean> {
  const start = await fetch(location.pathname, { cache: 'no-store' })
    .then((reply) => reply.text())
    .catch(() => '');
  return start.includes('id="launch"') && !start.includes(ownScript());
}

const UNUSED = 3600_000;

/** Runs each time that nobody has touched the device, or come back to it, for so long: else a press would get lost. */
function whileUnused(run: () => void) {
  let cancel = () => {};
  const wait = () => {
    cancel();
    cancel = clock.every(UNUSED, run);
  };
  for (const use of ['pointerdown', 'keydown', 'visibilitychange'])
    document.addEventListener(use, wait, true);
  wait();
}

/** Who comes back from a meeting reads why, and the service is still to hear that they have left. */
const AT_REST = 1000;

/**
 * The server may have got a newer build while this one runs, and code that was not loaded yet is gone with the old one.
 * Then the application starts anew, as soon as nothing is open that people would lose. A TV shows its home page for days
 * and still has to answer a call: it doesn't wait until something is missing.
 */
export function followBuilds() {
  const isOutdated = signal(false);
  const look = async () => {
    if (!isOutdated.value && (await hasNewer())) isOutdated.value = true;
  };
  EventBus.on('codeMissing', look);
  whileUnused(() => navigation.pages.value.length < 2 && look());
  const mayStartAnew = computed(
    () => isOutdated.value && navigation.pages.value.filter(({ view }) => view.value).length < 2,
  );
  whileTrue(mayStartAnew, (meanwhile) => {
    clock.after(clock.pause(AT_REST), () => location.reload(), meanwhile);
  });
}
