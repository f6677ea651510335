import type { HistoryDetailModel } from '../../api/records/history';
import { ConferenceType, conferenceName } from '../../api/records/meeting';
import { formatToNormal2, fromWire, timeZoneText } from '../../core/dates';
import { convertToShortTime } from '../../core/durations';
import type { Page } from '../../core/navigation';
import { DetailsPage } from '../../ui/pages/DetailsPage';
import { type Fact, Facts } from '../../ui/rows/Facts';
import { answersOf, timeOf } from './answers';

/** Returns the type of a meeting. In these records, a webinar may also have the type 6, or 1 with `islive`. */
function typeOf({ conftype, islive }: HistoryDetailModel): number {
  const isWebinar = conftype === '6' || (conftype === '1' && islive === '1');
  return isWebinar ? ConferenceType.webinar : Number(conftype);
}

function factsOf(meeting: HistoryDetailModel): Fact[] {
  const start = fromWire(meeting.starttime);
  return [
    ['创建人', meeting.createuname],
    ['会议号', meeting.confid],
    ['日期', start && formatToNormal2(start)],
    ['时长', convertToShortTime(Number(meeting.duration) || 0)],
    ['时区', start && timeZoneText(start)],
    ['会议类型', conferenceName(typeOf(meeting))],
  ];
}

/** The answers of one person to a roll call. */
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
