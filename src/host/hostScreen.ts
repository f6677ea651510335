import { computed, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { isInMeeting } from '../core/isInMeeting';
import { logger } from '../core/log';
import { navigation, type Page } from '../core/navigation';
import { userDefault } from '../core/UserDefault';
import { hasHostApp } from './channels';

/*
 * A host app can show a meeting in a screen of its own, behind the web view, and open panels of the application in
 * front of it. The other pages of the application are hidden in the meantime, so that the meeting is visible around the
 * panel.
 */

/** The pages that the host app has opened over its screen, until that screen is in front again. */
const pagesOverHostApp = signal<readonly Page[]>([]);

/** How many pages at the bottom of the stack are hidden, so that the host app's screen is visible. */
export const hiddenPageCount = computed(() => {
  const pages = navigation.pages.value;
  const lowest = pages.findIndex((page) => pagesOverHostApp.value.includes(page));
  if (lowest >= 0) return lowest;
  // After the panel has closed, the pages that were behind it stay hidden until the host app's screen is in front.
  return pages.filter(({ id }) => pagesOverHostApp.value.some((closed) => id < closed.id)).length;
});

/** How long the host app may take to bring its screen to the front after a panel has closed. */
const HOST_APP_RETURN_MS = 500;

/**
 * Opens a page for the host app. Resolves to the page's result. `notifyHostApp` is called after the page has closed.
 * With it, the other pages are also hidden if the page isn't a panel.
 */
export async function openOverHostApp(
  name: string,
  args: unknown,
  notifyHostApp?: () => Promise<void>,
): Promise<unknown> {
  if (userDefault.isFirstStart.value) {
    logger('HostChannel').warning(`not opening ${name}, the user has not accepted the privacy terms yet`);
    return notifyHostApp?.();
  }
  const before = navigation.pages.value;
  const result = navigation.openForHost(name, args);
  const page = navigation.pages.value.find((one) => !before.includes(one));
  const isOverHostApp =
    hasHostApp && !isInMeeting.value && (page?.options.overlay || notifyHostApp !== undefined);
  if (!page || !isOverHostApp) return result.finally(notifyHostApp);

  pagesOverHostApp.value = [...pagesOverHostApp.value, page];
  const handleClose = async () => {
    await (notifyHostApp ? notifyHostApp() : clock.sleep(HOST_APP_RETURN_MS));
    pagesOverHostApp.value = pagesOverHostApp.value.filter((one) => one !== page);
  };
  void result.then(handleClose, handleClose);
  return result;
}
