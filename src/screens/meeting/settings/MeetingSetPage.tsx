import { useEffect } from 'preact/hooks';
import { navigation } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { WAITING_ROOM } from '../../preferences/commonRows';
import { localRows } from '../../preferences/localRows';
import { inMeeting } from '../inMeeting';
import { CHAT_SCOPES } from './chatScopes';
import { settingRows } from './settingRows';

const General = () => (
  <RowSection
    title="通用"
    rows={[
      localRows.showName(),
      localRows.showNoVideo(),
      localRows.showMine(),
      localRows.preview(),
      localRows.showTime(),
    ]}
  />
);

/** The page of the host and the co-hosts. */
function LeaderSettings({ meeting }: { meeting: Meeting }) {
  // when the user loses the role, closes the pages that were opened from this one
  useEffect(() => () => navigation.popUntil('/MeetingSet'), []);
  const { flag, choice } = settingRows(meeting);
  const { chat_priviledge_type: chatScope = 0 } = meeting.settings.value;
  const { cloud_recording_status } = meeting.meetingInfo.value;
  return (
    <>
      <RowSection
        title="入会选项"
        rows={[
          choice('participant_join_mute_type', '成员入会静音', 'muteType'),
          flag('is_allow_unmute_self', '是否允许成员自己解除静音'),
          flag('is_allow_open_video_self', '是否允许成员自己打开摄像头'),
          localRows.prompt(),
        ]}
      />
      <General />
      <RowSection
        title="安全"
        rows={[
          flag('is_lock', '锁定会议', '开启后新的参会人无法加入会议'),
          flag('is_allow_rename_self', '允许成员自己改名', '开启后允许成员自己改名'),
          flag('is_enable_waiting_room', ...WAITING_ROOM),
        ]}
      />
      {meeting.selfMember.isHost && (
        <RowSection
          title="共享"
          rows={[{ title: '共享选项', onPressed: () => void navigation.open('/ShareTypeSelect') }]}
        />
      )}
      {!cloud_recording_status && (
        <RowSection title="云录制" rows={[choice('cloud_recording_mode', '云录制视图', 'recordType')]} />
      )}
      <RowSection
        title="聊天"
        rows={[
          {
            title: '聊天范围',
            rightTitle: CHAT_SCOPES.find(({ type }) => type === chatScope)?.title ?? '无',
            onPressed: () => void navigation.open('/MeetChatSet', { isLive: false, chatScope }),
          },
        ]}
      />
    </>
  );
}

/** The settings of this device, and for a host or co-host also those of the meeting. */
export default inMeeting<'/MeetingSet'>(({ page, meeting }) => (
  <TitledPage
    title="会议设置"
    back={false}
    right={<MyOnlyTextButton onClick={() => page.close()}>完成</MyOnlyTextButton>}
  >
    {meeting.selfMember.isLeading ? (
      <LeaderSettings meeting={meeting} />
    ) : (
      <>
        <RowSection title="入会选项" rows={[localRows.prompt()]} />
        <General />
      </>
    )}
  </TitledPage>
));
