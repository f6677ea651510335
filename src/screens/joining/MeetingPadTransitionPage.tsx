import { useEffect } from 'preact/hooks';
import type { Page } from '../../core/navigation';

/** An empty page that closes at once. The host app may open it before other pages. */
export default function MeetingPadTransitionPage({ page }: { page: Page<'/MeetingPadTransition'> }) {
  useEffect(() => page.close(), [page]);
  return null;
}
