import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { httpGetMeetingHistoryMember } from '../../api/history';
import type { MeetHistoryModel } from '../../api/records/history';
import { conferenceName } from '../../api/records/meeting';
import type { MemberDataModel } from '../../api/records/member';
import { formatToNormal2, timeZoneText } from '../../core/dates';
import { convertToShortTime } from '../../core/durations';
import { navigation, type Page } from '../../core/navigation';
import { DetailsPage } from '../../ui/pages/DetailsPage';
import { Facts } from '../../ui/rows/Facts';
import { type RowItem, RowSection } from '../../ui/rows/OneRowItem';
import styles from './HistoryDetailPage.module.css';
import { timeText } from './pastMeetings';

const durationOf = ({ start_time = 0, end_time = 0 }: MeetHistoryModel) =>
  timeText(start_time, () =>
    timeText(end_time, () => (end_time >= start_time ? convertToShortTime(end_time - start_time) : '未知')),
  );

/** Counts the attendees by name, because a member who left and rejoined has several records. */
const countNames = (records: readonly MemberDataModel[]) =>
  new Set(records.map(({ username }) => username)).size;

type Attendance = Awaited<ReturnType<typeof httpGetMeetingHistoryMember>>;

function attendeesRow(reply: Attendance | undefined, load: () => void): RowItem {
  if (!reply) return { title: '加载中...' };
  const link = (text: string) => <span class={styles.link}>{text}</span>;
  if (!reply.ok) return { title: reply.error.msg, rightTitle: link('重新加载'), onPressed: load };
  const { data: userList = [] } = reply.value;
  return {
    title: `${countNames(userList)}人`,
    rightTitle: link('查看'),
    onPressed: () => void navigation.open('/HistoryMeetMemberList', { userList }),
  };
}

/** The details of a past meeting, with a link to its attendees. */
export default function HistoryDetailPage({ page }: { page: Page<'/HistoryDetail'> }) {
  const meeting = page.args;
  const attendance = useSignal<Attendance | undefined>(undefined);
  const load = async () => {
    attendance.value = undefined;
    attendance.value = await httpGetMeetingHistoryMember(meeting.uuid);
  };
  useEffect(() => void load(), []);
  return (
    <DetailsPage name={meeting.theme}>
      <Facts
        title="会议信息"
        facts={[
          ['创建人', meeting.creator_name || '无'],
          ['会议号', meeting.confid],
          ['日期', timeText(meeting.start_time, formatToNormal2)],
          ['时长', durationOf(meeting)],
          ['时区', timeText(meeting.start_time, timeZoneText)],
          ['会议类型', conferenceName(meeting.conf_type)],
        ]}
      />
      <div data-loading={!attendance.value || undefined}>
        <RowSection title="参会人" rows={[attendeesRow(attendance.value, load)]} />
      </div>
    </DetailsPage>
  );
}
