import { Hand } from 'lucide';
import { isLeadingRole } from '../../../api/records/member';
import type { Page } from '../../../core/navigation';
import { isPhone } from '../../../core/screen';
import type { Meeting } from '../../../meeting/Meeting';
import { meetingManager } from '../../../meeting/MVMeetingManager';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';
import { Icon } from '../../../ui/small/Icon';
import { raiseHand } from '../members/raiseHand';
import styles from './MeetingHomeMoreSet.module.css';
import { moreTiles } from './moreTiles';
import type { MoreArguments } from './routes';

function factsOf({ isLive = false, isCountDown }: MoreArguments, meeting: Meeting | undefined) {
  const info = meeting?.meetingInfo.value;
  return {
    isLive,
    role: meeting?.selfMember.role,
    isMainMeeting: meeting?.groups.isMainMeeting.value ?? true,
    groupState: meeting?.groups.group.value?.state,
    hasGroup: Boolean(meeting?.groups.getSelfGroupInfo.value),
    recording: info?.cloud_recording_status,
    isCountDown: isCountDown?.value ?? false,
    isPhone: isPhone.value,
  };
}

/** The actions that have no button on the toolbars. */
export default function MeetingHomeMoreSet({ page }: { page: Page<'/MeetingHomeMoreSet'> }) {
  const meeting = meetingManager.current.value;
  const { selfMember, groups } = meeting ?? {};
  const args = page.args ?? {};
  const facts = factsOf(args, meeting);
  const isHandUp = args.isHandUp ?? selfMember?.isHandUp;
  const isAttendee = !facts.isLive && !isLeadingRole(args.role ?? selfMember?.role);
  /** In a meeting of the host app, the user can only lower the hand here. */
  const hasHandButton = isAttendee && (meeting !== undefined || isHandUp);
  const joinGroup = () => {
    const group = groups?.getSelfGroupInfo.value;
    if (group) void groups?.joinGroup(group);
  };
  const raise = async () => {
    if (meeting && (await raiseHand(meeting, page.signal))) page.close();
  };
  return (
    <Sheet page={page} title="更多" subTitle="有关本场会议的更多操作" height="half">
      <OneMoreWidget
        tiles={moreTiles(facts)}
        onPressed={(action) => (action === 'joinGroup' ? joinGroup() : page.close(action))}
      />
      {hasHandButton && (
        <button
          type="button"
          class={styles.hand}
          onClick={() => (isHandUp ? page.close('selfHandDown') : raise())}
        >
          {isHandUp ? '手放下' : '举手'}
          <Icon icon={Hand} size={22} class={styles.icon} />
        </button>
      )}
    </Sheet>
  );
}
