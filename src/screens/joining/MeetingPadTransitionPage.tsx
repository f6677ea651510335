import { useEffect } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { pushPadPage } from './pushPadPage';

/** Once, however often the page is opened, and as long as the application runs. */
methodChannelManager.handle({ pushPadPage }, new AbortController().signal);

/** Has nothing to show: the host opens it before it asks for other pages, and nobody is left on it. */
export default function MeetingPadTransitionPage({ page }: { page: Page<'/MeetingPadTransition'> }) {
  useEffect(() => page.close(), [page]);
  return null;
}
