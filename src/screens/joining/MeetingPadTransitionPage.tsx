import { useEffect } from 'preact/hooks';
import type { Page } from '../../core/navigation';

/** Has nothing to show: a host may open it before it asks for other pages, and nobody is left on it. */
export default function MeetingPadTransitionPage({ page }: { page: Page<'/MeetingPadTransition'> }) {
  useEffect(() => page.close(), [page]);
  return null;
}
