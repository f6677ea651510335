import type { OrderModel } from '../../api/records/reservation';
import type { Route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/CreateMeeting': object;
    /** Plans a meeting, or changes one; answers it when only this occurrence is changed. */
    '/CreatOrderMeeting': {
      args: { orderModel: OrderModel; canCycle: boolean } | undefined;
      result: OrderModel;
    };
    '/OrderMeetingDetails': { args: { orderModel: OrderModel } };
  }
}

export default [] as Route[];
