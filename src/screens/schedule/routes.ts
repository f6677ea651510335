import type { OrderModel } from '../../api/records/reservation';
import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    /** Plans a meeting, or changes one; answers it when only this occurrence is changed. */
    '/CreatOrderMeeting': {
      args: { orderModel: OrderModel; canCycle: boolean } | undefined;
      result: OrderModel;
    };
    /** Shows a planned meeting; with `needHiddenTop` as one for itself, also when it belongs to a series. */
    '/OrderMeetingDetails': { args: { orderModel: OrderModel; needHiddenTop?: boolean } };
    /** The meetings of a series; answers the next one, as it is now. Without a series it leads home. */
    '/CycleMeetList': { args: OrderModel | undefined; result: OrderModel };
    /** For the host application: chooses the start of a meeting on a TV. Takes and answers a text of `formatToNormal`. */
    '/TvSelectCalendar': { args: string | undefined; result: string };
  }
}

export default [
  route('/CreatOrderMeeting', () => import('./CreatOrderMeeting'), { isForm: true, transition: 'up' }),
  route('/OrderMeetingDetails', () => import('./OrderMeetingDetailsPage')),
  route('/CycleMeetList', () => import('./CycleMeetListPage')),
  route('/TvSelectCalendar', () => import('./TvSelectCalendar'), { transition: 'up', overlay: true }),
];
