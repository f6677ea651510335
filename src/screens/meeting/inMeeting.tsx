import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { navigation, type Page, type PageView, type RouteName } from '../../core/navigation';
import type { Meeting } from '../../meeting/Meeting';
import { meetingManager } from '../../meeting/MVMeetingManager';

/** A page of the running meeting: it is given the meeting, and closes with it, or at once when there is none. */
export const inMeeting =
  <Name extends RouteName>(View: ComponentType<{ page: Page<Name>; meeting: Meeting }>): PageView<Name> =>
  ({ page }) => {
    const [meeting] = useState(() => meetingManager.current.peek());
    useEffect(() => {
      if (!meeting || meeting.signal.aborted) page.close();
      else meeting.signal.addEventListener('abort', () => page.close(), { signal: page.signal });
    }, [meeting, page]);
    return meeting ? <View page={page} meeting={meeting} /> : null;
  };

/**
 * Closes a page, and what was opened from it, as soon as there is no reason for it any more, such as the role that it
 * needs.
 */
export function useOpenWhile(page: Pick<Page, 'name' | 'close'>, holds: boolean) {
  useEffect(() => {
    if (holds) return;
    navigation.popUntil(page.name);
    page.close();
  }, [holds, page]);
}
