import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { AppConfig } from '../../../core/AppConfig';
import { formatMeetingNumber } from '../../../core/meetingNumber';
import { RoomSystem } from '../../../meeting/Invitations';
import type { Meeting } from '../../../meeting/Meeting';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyTextButton } from '../../../ui/small/buttons';
import { SegmentBar } from '../../../ui/small/SegmentBar';
import { inMeeting } from '../inMeeting';
import styles from './SipInvitePage.module.css';
import { SipInviteViewModel } from './SipInviteViewModel';

interface Props {
  model: SipInviteViewModel;
}

const Bottom = ({ children }: { children: ComponentChildren }) => (
  <div class={styles.bottom}>
    已成功 邀请/连接 的会议室请去参会人列表页面查看
    {children}
  </div>
);

function DialIn({ model, meeting }: Props & { meeting: Meeting }) {
  const { confid, password } = meeting.meetingInfo.value;
  return (
    <>
      <RowSection
        title="从SIP/H.323会议室系统呼入"
        rows={[
          { title: '拨打IP地址', rightTitle: AppConfig.sipGatewayAddress },
          { title: '输入会议号码', rightTitle: formatMeetingNumber(confid) },
          password ? { title: '输入会议密码', rightTitle: password } : false,
        ]}
      />
      {model.warnText.value && (
        <p class={styles.warning} role="alert">
          {model.warnText}
        </p>
      )}
      <RowSection
        title={model.warnText.value ? undefined : '或输入配对码'}
        rows={[{ title: '配对码', text: model.pairCode, hintText: '请输入6位配对码' }]}
      />
      <Bottom>
        <MyTextButton disabled={!model.pairCode.value} onClick={model.clickedInvite}>
          邀请
        </MyTextButton>
      </Bottom>
    </>
  );
}

function CallOut({ model }: Props) {
  const { protocolType, address, invitations } = model;
  const isCalling = invitations.roomCall.value !== undefined;
  const systemRow = (title: string, type: RoomSystem) => ({
    title,
    checked: protocolType.value === type,
    onPressed: () => {
      if (!isCalling) protocolType.value = type;
    },
  });
  return (
    <>
      {isCalling && (
        <p class={styles.calling} role="status">
          呼叫中，请等待...
        </p>
      )}
      <RowSection
        title="选择呼叫的会议室系统类型"
        rows={[systemRow('SIP', RoomSystem.sip), systemRow('H.323', RoomSystem.h323)]}
      />
      <RowSection
        title="会议室 URI 或 IP地址"
        rows={[
          isCalling
            ? { title: '地址', rightTitle: address.value }
            : {
                title: '地址',
                text: address,
                hintText: '请输入会议室 URI 或 IP地址',
                inputType: 'url',
                maxL: 255,
              },
        ]}
      />
      <Bottom>
        {isCalling ? (
          <MyTextButton key="cancel" data-harm onClick={model.cancelCallIP}>
            取消呼叫
          </MyTextButton>
        ) : (
          <MyTextButton key="call" data-harm disabled={!address.value.trim()} onClick={model.clickedCallIP}>
            呼叫
          </MyTextButton>
        )}
      </Bottom>
    </>
  );
}

/** Invites a SIP or H.323 room system. */
export default inMeeting<'/SipInvite'>(({ page, meeting }) => {
  const [model] = useState(
    () => new SipInviteViewModel(meeting.invitations, page.signal, () => page.close(1)),
  );
  const { confid, password } = meeting.meetingInfo.value;
  return (
    <Panel
      page={page}
      title="邀请SIP/H.323"
      subtitle={`会议号码 ${formatMeetingNumber(confid)}${password ? ` 密码 ${password}` : ''}`}
      showDivider={false}
      class={styles.page}
    >
      <SegmentBar items={['呼入', '呼出']} selectedIndex={model.tabIndex.value} onSelect={model.choose} />
      {model.tabIndex.value ? <CallOut model={model} /> : <DialIn model={model} meeting={meeting} />}
    </Panel>
  );
});
