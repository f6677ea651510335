import { signal } from '@preact/signals';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { navigation } from '../core/navigation';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { hasHost } from './channels';

/** The id of the page over which the host shows its own screen: neither it nor any below is drawn. */
export const underHostScreen = signal(0);

/** How long a host may take, once a panel has closed, to put its own screen in front. */
const PATIENCE = 500;
let standing = 0;
const top = () => navigation.pages.value[navigation.pages.value.length - 1];

/**
 * Opens a page for the host and answers its result. The host's own screen stays in sight around a panel, unless people
 * are in a meeting of ours. With `giveBack`, which tells the host that the page has closed, it follows on any page.
 */
export async function openOverHost(
  name: string,
  args: unknown,
  giveBack?: () => Promise<void>,
): Promise<unknown> {
  if (userDefault.isFirstStart.value) {
    logger('HostChannel').warning(`${name} was not opened: the privacy terms come first`);
    return giveBack?.();
  }
  const below = top();
  const answer = navigation.openForHost(name, args);
  const page = top();
  const isOverHost = hasHost && !session.meetingToken && (page?.overlay || giveBack !== undefined);
  if (page === below || !isOverHost) return answer.finally(giveBack);

  standing++;
  underHostScreen.value ||= below?.id ?? 0;
  const isBack = async () => {
    await (giveBack ? giveBack() : clock.sleep(PATIENCE));
    if (!--standing) underHostScreen.value = 0;
  };
  void answer.then(isBack, isBack);
  return answer;
}
