import { ConferenceType, conferenceName } from '../../api/records/meeting';
import { clock } from '../../core/clock';
import { formatToNormal, fromWire } from '../../core/dates';
import type { Fact } from '../../ui/rows/Facts';
import type { Minutes } from './minutes';
import type { Past } from './routes';
import styles from './SummaryHead.module.css';

/** The title of the minutes, and the line with their publisher and document number. */
export const SummaryHead = ({ publisher, number }: Omit<Minutes, 'content'>) => (
  <div class={styles.head}>
    <h2 class={styles.title}>会议纪要</h2>
    <p class={styles.number}>
      <span>{publisher || 'xxx'}</span>
      {`发[${new Date(clock.now()).getFullYear()}]`}
      <span class={styles.document}>{number || 'xxx'}</span>
      文号
    </p>
  </div>
);

export function factsOf({ detailModel, memberCount }: Past): Fact[] {
  const start = fromWire(detailModel.starttime);
  return [
    ['主题', detailModel.theme],
    ['创始人', detailModel.createuname],
    ['日期', start && formatToNormal(start)],
    ['会议类型', conferenceName(detailModel.islive === '1' ? ConferenceType.webinar : ConferenceType.video)],
    ['参会人', memberCount === undefined ? '未知' : `${memberCount}人`],
  ];
}
