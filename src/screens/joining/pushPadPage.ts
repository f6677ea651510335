import { isObject } from '../../api/records/record';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { application } from '../../host/channels';

const BACK_DELAY = 200;
let shown = 0;

/** Whether a page stands in the host's place that it hears of once that has closed. */
export const isShownForHost = () => shown > 0;

/** Shows a page for the host, which is in front again once that has closed. */
export async function pushPadPage(args: unknown) {
  if (!isObject(args)) return;
  shown++;
  try {
    await navigation.openForHost(String(args.name), args.arguments);
  } finally {
    shown--;
  }
  await clock.sleep(BACK_DELAY);
  await application.call('back').catch(() => {});
}
