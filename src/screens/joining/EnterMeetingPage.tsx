import { ChevronDown } from 'lucide';
import { useRef, useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import type { Setting } from '../../core/Setting';
import { isTv } from '../../core/screen';
import { userDefault } from '../../core/UserDefault';
import { MyTextField } from '../../ui/fields/MyTextField';
import { MASKS } from '../../ui/fields/mask';
import { moveFocus } from '../../ui/focus/arrowKeys';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyIconButton, MyTextButton } from '../../ui/small/buttons';
import { PrivacyPolicy } from '../login/privacyPolicy';
import styles from './EnterMeetingPage.module.css';
import { EnterMeetingViewModel } from './EnterMeetingViewModel';
import { usePreloadedMeeting } from './usePreloadedMeeting';

/** A switch that is saved at once and applies to all meetings that the user joins. */
const optionRow = (title: string, option: Setting<boolean>, valueWhenOn: boolean) => ({
  title,
  switchOn: option.value === valueWhenOn,
  switchChange: (on: boolean) => {
    option.value = on === valueWhenOn;
  },
});

/** Joins a meeting by its number. */
export default function EnterMeetingPage({ page }: { page: Page<'/EnterMeeting'> }) {
  const [model] = useState(() => new EnterMeetingViewModel(page.signal));
  const { joinMeetVideoOpen, joinMeetMute, meetingHistory } = userDefault;
  usePreloadedMeeting();
  const hasHistory = meetingHistory.value.length > 0;
  const joinButton = useRef<HTMLButtonElement>(null);
  /** On a TV, Enter moves the focus to the next control. On other devices it joins. */
  const field = (moveOn: () => void) =>
    ({
      class: styles.field,
      isShowClear: isTv.value ? false : 'always',
      onSubmit: isTv.value ? moveOn : model.join,
    }) as const;
  return (
    <TitledPage title="加入会议" back={false} left={<CancelButton onClick={() => page.close()} />}>
      <div class={styles.form}>
        <RowSection title="会议号码">
          <div class={styles.row}>
            <MyTextField
              {...field(() => moveFocus(hasHistory ? 'right' : 'down'))}
              text={model.confid}
              hintText="请输入会议号"
              mask={MASKS.meetingNumber}
              autoFocus
            />
            {hasHistory && (
              <MyOnlyIconButton icon={ChevronDown} label="入会记录" onClick={model.showHistory} />
            )}
          </div>
        </RowSection>
        <RowSection title="屏幕名称">
          <div class={styles.row}>
            <MyTextField
              {...field(() => joinButton.current?.focus())}
              text={model.screenName}
              hintText="屏幕名称"
              maxL={20}
            />
          </div>
        </RowSection>
        <p class={styles.agreement}>
          点击"加入",即表示您同意我们的 <PrivacyPolicy>隐私政策</PrivacyPolicy>
        </p>
        <MyTextButton
          ref={joinButton}
          class={styles.join}
          disabled={!model.isCanTouchJoin.value}
          onClick={model.join}
        >
          加入会议
        </MyTextButton>
        <RowSection
          title="入会选项"
          rows={[
            optionRow('入会时摄像头关闭', joinMeetVideoOpen, false),
            optionRow('入会时麦克风关闭', joinMeetMute, true),
          ]}
        />
      </div>
    </TitledPage>
  );
}
