import { useState } from 'preact/hooks';
import { Sheet } from '../../../ui/pages/Sheet';
import { inMeeting } from '../inMeeting';
import { SheetButton } from './SheetButton';
import { mayEndMeeting, waysToLeave } from './waysToLeave';

/**
 * Asks whether to leave the meeting, end it, or return from a group. The buttons don't change while the page is open.
 * Otherwise, when the host leaves, 结束会议 would appear where the next host may just be tapping 离开会议.
 */
export default inMeeting<'/EndMeeting'>(({ page, meeting }) => {
  const [mayEnd] = useState(() => mayEndMeeting(meeting.selfMember));
  const [ways] = useState(() =>
    waysToLeave({
      isHost: meeting.selfMember.isHost,
      isMainMeeting: meeting.groups.isMainMeeting.value,
      mayReturn: meeting.settings.value.is_allow_group_return === 1,
    }),
  );
  return (
    <Sheet
      page={page}
      title={mayEnd ? '结束会议' : '离开会议'}
      subTitle={mayEnd ? '若仅自己离开会议，系统会自动指派一名主持人' : '您可以随时再次加入本会议'}
    >
      {ways.map(({ title, action, isRed }) => (
        <SheetButton key={action} isRed={isRed} onClick={() => page.close(action)}>
          {title}
        </SheetButton>
      ))}
    </Sheet>
  );
});
