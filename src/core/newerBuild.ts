import { computed, signal } from '@preact/signals';
import { AppConfig } from './AppConfig';
import { whileTrue } from './abortSignals';
import { clock } from './clock';
import { EventBus } from './EventBus';
import { navigation } from './navigation';
import { reload } from './unload';

/** The first script of the running build. Its file name has a hash of its content. */
const entryScript = () => document.querySelector('script[src]')?.getAttribute('src') ?? '';

/** For support. The hash tells builds apart that have the same version. Example: "1.0.0 (BzPof8NL)" */
export function versionName(): string {
  const [, hash] = /-([\w-]{8})\.js$/.exec(entryScript()) ?? [];
  return hash ? `${AppConfig.version} (${hash})` : AppConfig.version;
}

/**
 * Returns whether the server has a newer build than the running one. Replaces the page in the browser's cache. Otherwise,
 * a reload would return the old one if both have the same size and date, as in some container images.
 */
async function hasNewerBuild(): Promise<boolean> {
  const page = await fetch(location.href, { cache: 'reload' })
    .then((response) => response.text())
    .catch(() => '');
  return page.includes('id="launch"') && !page.includes(entryScript());
}

const UNUSED_MS = 3600_000;

/** Calls `run` after each hour without a touch, a key or a return to the application, so that no input gets lost. */
function whileUnused(run: () => void) {
  let cancel = () => {};
  const restart = () => {
    cancel();
    cancel = clock.every(UNUSED_MS, run);
  };
  for (const event of ['pointerdown', 'keydown', 'visibilitychange'])
    document.addEventListener(event, restart, true);
  restart();
}

/** Before the page reloads after a meeting, the user has to read why it ended, and the leave request has to be sent. */
const RELOAD_DELAY_MS = 1000;

/**
 * Reloads the application when the server has a newer build, because the files of the old one may be gone. Waits until
 * no page is open in which the user could lose something.
 *
 * The client looks for a newer build when code can't be loaded, and every hour while it isn't used, because a TV that
 * shows its home page for days must still be able to answer a call.
 */
export function followBuilds() {
  const isOutdated = signal(false);
  const check = async () => {
    if (!isOutdated.value && (await hasNewerBuild())) isOutdated.value = true;
  };
  EventBus.on('codeMissing', check);
  whileUnused(() => navigation.pages.value.length < 2 && check());
  const canReload = computed(
    () => isOutdated.value && navigation.pages.value.filter(({ view }) => view.value).length < 2,
  );
  whileTrue(canReload, (abortSignal) => {
    clock.after(clock.pause(RELOAD_DELAY_MS), reload, abortSignal);
  });
}
