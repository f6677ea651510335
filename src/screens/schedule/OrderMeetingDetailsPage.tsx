import { Copy, Ellipsis, Share } from 'lucide';
import { useState } from 'preact/hooks';
import { isJoinTime } from '../../api/records/entry';
import { cycleText, remainingText } from '../../api/records/recurrenceText';
import { formatToNormal2, formatToNormal4, formatToNormal5, timeZoneText } from '../../core/dates';
import { convertToShortTime } from '../../core/durations';
import { formatMeetingNumber } from '../../core/meetingNumber';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';
import { MyOnlyIconButton, MyTextButton } from '../../ui/small/buttons';
import { usePreloadedMeeting } from '../joining/usePreloadedMeeting';
import { PrivacyPolicy } from '../login/privacyPolicy';
import { copyText } from '../textActions';
import styles from './OrderMeetingDetailsPage.module.css';
import { OrderMeetingDetailsViewModel } from './OrderMeetingDetailsViewModel';
import { timesOf } from './times';

const DateAndTime = ({ at }: { at: Date | undefined }) => (
  <div>
    <strong>{at ? formatToNormal5(at) : '--:--'}</strong>
    {at ? formatToNormal4(at) : '时间未知'}
  </div>
);

/** Shows a scheduled meeting, which can be started, joined, changed or cancelled here. */
export default function OrderMeetingDetailsPage({ page }: { page: Page<'/OrderMeetingDetails'> }) {
  const [model] = useState(() => new OrderMeetingDetailsViewModel(page));
  usePreloadedMeeting();
  const order = model.order.value;
  const { theme, confid = '', duration = 0 } = order;
  const { start, end } = timesOf(order) ?? {};
  const number = formatMeetingNumber(confid);
  const isRunning = model.isRunning.value;
  const isDue = isRunning || (start !== undefined && isJoinTime(start.getTime()));
  const verb = isRunning || !model.isOwn ? '加入' : '开始';
  const actions = (
    <>
      <MyOnlyIconButton icon={Share} label="分享" onClick={model.invite} />
      <MyOnlyIconButton
        icon={Ellipsis}
        label="更多"
        data-autofocus={isDue ? undefined : ''}
        onClick={({ currentTarget }) => model.showMore(currentTarget)}
      />
    </>
  );
  return (
    <TitledPage
      title={isRunning || model.isOwn ? '会议详情' : '详情'}
      right={!isRunning && actions}
      footer={
        <MyTextButton
          class={styles.start}
          data-harm
          data-autofocus={isDue ? '' : undefined}
          onClick={model.start}
        >
          {verb}会议
        </MyTextButton>
      }
    >
      {model.isCycle.value && (
        <div class={styles.series} data-uncropped>
          <button type="button" class={styles.cycle} onClick={model.showSeries}>
            <span>周期</span>
            {`${[cycleText(order), remainingText(order)].filter(Boolean).join('，')} >`}
          </button>
        </div>
      )}
      <p class={styles.theme}>主题:{theme || '无'}</p>
      <div class={styles.times}>
        <DateAndTime at={start} />
        到
        <DateAndTime at={end} />
      </div>
      <p class={styles.number}>
        会议号码 {number.replace(/-/g, ' ')}
        <MyOnlyIconButton icon={Copy} size={16} label="复制会议号码" onClick={() => copyText(confid)} />
      </p>
      <RowSection
        title="会议信息"
        rows={[
          { title: '创建人', rightTitle: model.isOwn ? userDefault.userName.value : order.username },
          { title: '会议号', rightTitle: number },
          { title: '日期', rightTitle: start ? formatToNormal2(start) : '未知' },
          { title: '时长', rightTitle: convertToShortTime(duration) },
          { title: '时区', rightTitle: start ? timeZoneText(start) : '未知' },
        ]}
      />
      <p class={styles.agreement}>
        点击"{verb}",即表示您同意我们的
        <PrivacyPolicy>隐私政策</PrivacyPolicy>
      </p>
    </TitledPage>
  );
}
