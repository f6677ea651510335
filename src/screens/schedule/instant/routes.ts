import { route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    '/CreateMeeting': object;
    '/JoinCustomerServiceMeeting': object;
  }
}

export default [
  route('/CreateMeeting', () => import('./CreateMeetingPage'), { isBlack: true }),
  route('/JoinCustomerServiceMeeting', () => import('./JoinCustomerServicePage'), { isBlack: true }),
];
