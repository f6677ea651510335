import type { JsonObject } from '../../api/records/record';
import { clock } from '../../core/clock';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { application } from '../../host/channels';
import { openOverHostApp } from '../../host/hostScreen';

const BACK_DELAY = 200;
let shown = 0;

/** Shows a page for the host, which is in front again once that has closed. */
export async function pushPadPage({ name, arguments: args }: JsonObject) {
  shown++;
  await openOverHostApp(String(name), args, async () => {
    shown--;
    await clock.sleep(BACK_DELAY);
    await application.settled('back');
  });
}

/**
 * A page of the host's own meeting closes once the host has its screen back. One that `pushPadPage` shows just closes,
 * since the host hears of that anyhow.
 */
export function returnToHostApp(page: Pick<Page, 'close' | 'onBack'>) {
  const leave = ignoreWhileBusy(async () => {
    await application.settled('back');
    page.close();
  });
  page.onBack = () => {
    if (shown > 0) return false;
    void leave();
    return true;
  };
}
