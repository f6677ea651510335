import { ChevronRight } from 'lucide';
import type { CreateMeetModel } from '../../api/records/meeting';
import type { OrderModel } from '../../api/records/reservation';
import { formatyueri, getCurrentWeek, isCurrentDay, isTomorrow } from '../../core/dates';
import { formatMeetingNumber } from '../../core/meetingNumber';
import { navigation } from '../../core/navigation';
import { IgnoreEarlyTaps } from '../../ui/focus/IgnoreEarlyTaps';
import { Icon } from '../../ui/small/Icon';
import styles from './MeetingRows.module.css';
import { badgeFor, type Day, timeAndNumber } from './orders';

interface RunningProps {
  meetings: readonly CreateMeetModel[];
  join: (meeting: CreateMeetModel) => void;
}

export const RunningMeetings = ({ meetings, join }: RunningProps) => (
  <section class={styles.running}>
    <h2 class={styles.day}>
      进行中<small>点击加入</small>
    </h2>
    <div class={styles.rows} data-uncropped>
      {meetings.map((meeting) => (
        <button key={meeting.uuid} type="button" class={styles.row} onClick={() => join(meeting)}>
          <span class={styles.facts}>
            {formatMeetingNumber(meeting.confid)}
            <span class={styles.badge}>进行中</span>
          </span>
          <span class={styles.theme}>
            <span class={styles.words}>{meeting.theme}</span>
          </span>
        </button>
      ))}
    </div>
    {/* After the rows have moved, a tap may be meant for another meeting, and it would join at once. */}
    <IgnoreEarlyTaps key={meetings.map(({ uuid }) => uuid).join()} />
  </section>
);

const dayName = (date: Date) => {
  if (isCurrentDay(date)) return '今天';
  return isTomorrow(date) ? '明天' : getCurrentWeek(date);
};

const OrderMeetCell = ({ order, badge }: { order: OrderModel; badge?: string }) => (
  <button
    type="button"
    class={styles.row}
    onClick={() => void navigation.open('/OrderMeetingDetails', { orderModel: order })}
  >
    <span class={styles.facts}>
      {timeAndNumber(order)}
      {badge && <span class={styles.badge}>{badge}</span>}
    </span>
    <span class={styles.theme}>
      <span class={styles.words}>{order.theme}</span>
      {order.cycle_id && <span class={styles.cycle}>周期</span>}
    </span>
    <Icon icon={ChevronRight} class={styles.arrow} />
  </button>
);

/** The scheduled meetings of one day. */
export function OrderMeetDateSection({ day }: { day: Day }) {
  const badgeOf = badgeFor(day);
  return (
    <section>
      <h2 class={styles.day}>
        {dayName(day.date)}
        <small>{formatyueri(day.date)}</small>
      </h2>
      <div class={styles.rows} data-uncropped>
        {day.orders.map((order) => (
          <OrderMeetCell key={order.reserve_id || order.uuid} order={order} badge={badgeOf(order)} />
        ))}
      </div>
    </section>
  );
}
