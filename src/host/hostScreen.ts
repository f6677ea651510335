import { computed, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { navigation, type Page } from '../core/navigation';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { hasHostApp } from './channels';

/** What the host has opened over its own screen, until that is in front again. */
const overHostScreen = signal<readonly Page[]>([]);

/** How many pages lie under the host's own screen: they are not drawn. */
export const underHostScreen = computed(() => {
  const pages = navigation.pages.value;
  const lowest = pages.findIndex((page) => overHostScreen.value.includes(page));
  if (lowest >= 0) return lowest;
  // once all have closed, what was there before them still is
  return pages.filter(({ id }) => overHostScreen.value.some((closed) => id < closed.id)).length;
});

/** How long a host may take, once a panel has closed, to put its own screen in front. */
const HOST_APP_RETURN_MS = 500;

/**
 * Opens a page for the host and answers its result. The host's own screen stays in sight around a panel, unless people
 * are in a meeting of ours. With `giveBack`, which tells the host that the page has closed, it follows on any page.
 */
export async function openOverHostApp(
  name: string,
  args: unknown,
  giveBack?: () => Promise<void>,
): Promise<unknown> {
  if (userDefault.isFirstStart.value) {
    logger('HostChannel').warning(`${name} was not opened: the privacy terms come first`);
    return giveBack?.();
  }
  const before = navigation.pages.value;
  const answer = navigation.openForHost(name, args);
  const page = navigation.pages.value.find((one) => !before.includes(one));
  const isOverHost = hasHostApp && !session.meetingToken && (page?.overlay || giveBack !== undefined);
  if (!page || !isOverHost) return answer.finally(giveBack);

  overHostScreen.value = [...overHostScreen.value, page];
  const isBack = async () => {
    await (giveBack ? giveBack() : clock.sleep(HOST_APP_RETURN_MS));
    overHostScreen.value = overHostScreen.value.filter((one) => one !== page);
  };
  void answer.then(isBack, isBack);
  return answer;
}
