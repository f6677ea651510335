import { Copy } from 'lucide';
import { formatMeetingNumber } from '../../../core/meetingNumber';
import { showNotice } from '../../../ui/overlays/notice';
import { Sheet } from '../../../ui/pages/Sheet';
import { MyOnlyIconButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { copyText } from '../../textActions';
import { inMeeting } from '../inMeeting';
import styles from './MeetingInfoContent.module.css';

const copyInvitation = (share_text: string | undefined) =>
  share_text ? copyText(share_text) : showNotice('复制失败,邀请信息为空', 'fail');

/** The meeting's number, host and password, and a link to the statistics. */
export default inMeeting<'/MeetingInfoContent'>(({ page, meeting }) => {
  const { theme, confid, password, share_text } = meeting.meetingInfo.value;
  const host = meeting.members.hostMember.value;
  return (
    <Sheet page={page} title={theme || '无'}>
      <dl class={styles.facts}>
        {meeting.groups.isMainMeeting.value && confid && (
          <>
            <dt>会议号码</dt>
            <dd>
              <button type="button" onClick={() => copyText(confid)}>
                {formatMeetingNumber(confid)}
              </button>
              <MyOnlyIconButton
                icon={Copy}
                size={16}
                label="复制邀请信息"
                class={styles.copy}
                onClick={() => copyInvitation(share_text)}
              />
            </dd>
          </>
        )}
        <dt>主持人</dt>
        <dd>{host ? host.record.value.username || '未知' : '无'}</dd>
        <dt>会议密码</dt>
        <dd>{password || '无'}</dd>
      </dl>
      <MyOnlyTextButton class={styles.statistics} onClick={() => page.close('statistics')}>
        查看会议统计信息
      </MyOnlyTextButton>
    </Sheet>
  );
});
