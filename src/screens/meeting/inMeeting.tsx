import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { navigation, type Page, type PageView, type RouteName } from '../../core/navigation';
import type { Meeting } from '../../meeting/Meeting';
import { meetingManager } from '../../meeting/MVMeetingManager';

/** Passes the running meeting to a page, and closes the page when the meeting ends, or at once if there is none. */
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

/** Closes a page, and the pages that cover it, as soon as `holds` is false. Example: the user isn't host any more. */
export function useOpenWhile(page: Pick<Page, 'name' | 'close'>, holds: boolean) {
  useEffect(() => {
    if (holds) return;
    navigation.popUntil(page.name);
    page.close();
  }, [holds, page]);
}
