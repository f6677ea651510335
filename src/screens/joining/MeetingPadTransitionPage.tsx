import { useEffect } from 'preact/hooks';
import { isObject } from '../../api/records/record';
import { clock } from '../../core/clock';
import { navigation, type Page } from '../../core/navigation';
import { application } from '../../host/channels';
import { methodChannelManager } from '../../host/MethodChannelManager';

const BACK_DELAY = 200;

/** Shows a page for the host, which is in front again once that has closed. */
async function pushPadPage(args: unknown) {
  if (!isObject(args)) return;
  await navigation.openForHost(String(args.name), args.arguments);
  await clock.sleep(BACK_DELAY);
  await application.call('back').catch(() => {});
}

/** Once, however often the page is opened, and as long as the application runs. */
methodChannelManager.handle({ pushPadPage }, new AbortController().signal);

/** Has nothing to show: the host opens it before it asks for other pages, and nobody is left on it. */
export default function MeetingPadTransitionPage({ page }: { page: Page<'/MeetingPadTransition'> }) {
  useEffect(() => page.close(), [page]);
  return null;
}
