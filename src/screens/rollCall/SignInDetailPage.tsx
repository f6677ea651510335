import type { HistoryDetailModel } from '../../api/records/history';
import { formatToNormal2, fromWire, timeZoneText } from '../../core/dates';
import { convertToShortTime } from '../../core/durations';
import type { Page } from '../../core/navigation';
import { DetailsPage } from '../../ui/pages/DetailsPage';
import { type Fact, Facts } from '../../ui/rows/Facts';
import { answersOf, timeOf } from './answers';

function typeOf({ conftype = '', islive }: HistoryDetailModel): string {
  if (conftype === '2') return '音频会议';
  const isWebinar = ['4', '6'].includes(conftype) || (conftype === '1' && islive === '1');
  return isWebinar ? '网络研讨会' : '视频会议';
}

function factsOf(meeting: HistoryDetailModel): Fact[] {
  const start = fromWire(meeting.starttime);
  return [
    ['创建人', meeting.createuname],
    ['会议号', meeting.confid],
    ['日期', start && formatToNormal2(start)],
    ['时长', convertToShortTime(Number(meeting.duration) || 0)],
    ['时区', start && timeZoneText(start)],
    ['会议类型', typeOf(meeting)],
  ];
}

/** What one person filled in when they signed in. */
export default function SignInDetailPage({ page }: { page: Page<'/SignInDetail'> }) {
  const { person, meeting } = page.args;
  return (
    <DetailsPage>
      <Facts title="签到人" facts={[['成员', person.username]]} />
      <Facts title="签到信息" facts={[['签到时间', timeOf(person)], ...answersOf(person)]} />
      {meeting && <Facts title="会议信息" facts={factsOf(meeting)} />}
    </DetailsPage>
  );
}
