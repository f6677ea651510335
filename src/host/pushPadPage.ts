import type { JsonObject } from '../api/records/record';
import { clock } from '../core/clock';
import { ignoreWhileBusy } from '../core/ignoreWhileBusy';
import type { Page } from '../core/navigation';
import { application } from './channels';
import { openOverHostApp } from './hostScreen';

const BACK_DELAY_MS = 200;
let openPages = 0;

/** Opens a page for the host app, and calls "back" after it has closed. */
export async function pushPadPage({ name, arguments: args }: JsonObject) {
  openPages++;
  await openOverHostApp(String(name), args, async () => {
    openPages--;
    await clock.sleep(BACK_DELAY_MS);
    await application.callAndWait('back');
  });
}

/**
 * Lets a page call "back" before it closes, so that the host app can bring its own screen to the front. Not necessary for
 * pages that were opened with `pushPadPage`, which calls "back" itself.
 */
export function returnToHostApp(page: Pick<Page, 'close' | 'onBack'>) {
  const leave = ignoreWhileBusy(async () => {
    await application.callAndWait('back');
    page.close();
  });
  page.onBack = () => {
    if (openPages > 0) return false;
    void leave();
    return true;
  };
}
