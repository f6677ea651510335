import type { OrderModel } from '../../api/records/reservation';
import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/CreateMeeting': object;
    /** Plans a meeting, or changes one; answers it when only this occurrence is changed. */
    '/CreatOrderMeeting': {
      args: { orderModel: OrderModel; canCycle: boolean } | undefined;
      result: OrderModel;
    };
    '/OrderMeetingDetails': { args: { orderModel: OrderModel } };
    /** For the host application: chooses the start of a meeting on a TV. Takes and answers a text of `formatToNormal`. */
    '/TvSelectCalendar': { args: string | undefined; result: string };
  }
}

export default [
  route('/TvSelectCalendar', () => import('./TvSelectCalendar'), { transition: 'up', overlay: true }),
];
