import type { OrderModel } from '../../api/records/reservation';
import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    /**
     * The form for a new meeting, or for changing `orderModel`. Without `canCycle`, only one meeting of a series is
     * changed, and returned. The name is misspelt, but host apps may open it.
     */
    '/CreatOrderMeeting': {
      args: { orderModel: OrderModel; canCycle: boolean } | undefined;
      result: OrderModel;
    };
    /** Shows a scheduled meeting. With `needHiddenTop`, a meeting of a series is shown like a single one. */
    '/OrderMeetingDetails': { args: { orderModel: OrderModel; needHiddenTop?: boolean } };
    /**
     * Lists the meetings of a series and returns the next one. Without a series, it returns to the home page
     * at once.
     */
    '/CycleMeetList': { args: OrderModel | undefined; result: OrderModel };
    /** Opened by the host app to select a start time on a TV. Takes and returns a time as in `formatToNormal`. */
    '/TvSelectCalendar': { args: string | undefined; result: string };
  }
}

export default [
  route('/CreatOrderMeeting', () => import('./CreatOrderMeeting'), { isForm: true, transition: 'up' }),
  route('/OrderMeetingDetails', () => import('./OrderMeetingDetailsPage')),
  route('/CycleMeetList', () => import('./CycleMeetListPage')),
  route('/TvSelectCalendar', () => import('./TvSelectCalendar'), { transition: 'up', overlay: true }),
];
