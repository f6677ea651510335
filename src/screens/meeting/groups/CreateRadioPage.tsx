import { useSignal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { MyTextField } from '../../../ui/fields/MyTextField';
import { showNotice } from '../../../ui/overlays/notice';
import { Panel } from '../../../ui/pages/Panel';
import { CancelButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { confirmDiscard } from '../../confirmDiscard';
import { request } from '../../request';
import { inMeeting, useOpenWhile } from '../inMeeting';
import styles from './CreateRadioPage.module.css';

/** Sends a broadcast to the members of all groups. */
export default inMeeting<'/CreateRadio'>(({ page, meeting }) => {
  const text = useSignal('');
  const [send] = useState(() =>
    request(
      page,
      () => meeting.groups.meetingGroupSendBroadcast(text.value),
      () => {
        void showNotice('发送成功', 'complete');
        page.close();
      },
    ),
  );
  const [cancel] = useState(() => confirmDiscard(page, () => text.value !== ''));
  useOpenWhile(page, meeting.selfMember.isHost);
  return (
    <Panel
      page={{ close: cancel }}
      isSheet
      title="全体广播"
      subtitle="本条消息将发送给会议中的全体成员"
      leading={<CancelButton onClick={cancel} />}
      actions={
        <MyOnlyTextButton disabled={!text.value} onClick={() => send()}>
          发送
        </MyOnlyTextButton>
      }
      class={styles.panel}
    >
      <MyTextField
        class={styles.text}
        text={text}
        hintText="请输入广播内容"
        maxL={200}
        maxLines={12}
        isShowCount
        autoFocus
      />
    </Panel>
  );
});
