import type { Signal } from '@preact/signals';
import { route } from '../../../core/navigation';
import type { MeetingLiveOptionsModel } from './liveOptions';

declare module '../../../core/navigation' {
  interface Routes {
    /** Shows the options of a new webinar and changes them in the passed signal. */
    '/LiveMeetOptions': { args: Signal<MeetingLiveOptionsModel> };
    /** Returns the changed options. */
    '/LiveMeetInviteEdit': { args: MeetingLiveOptionsModel; result: MeetingLiveOptionsModel };
    /** Takes and returns an id of `COUNTS`. */
    '/SelectLiveInviteInfo': { args: string; result: string };
  }
}

export default [
  route('/LiveMeetOptions', () => import('./LiveMeetOptionsPage'), { transition: 'up' }),
  route('/LiveMeetInviteEdit', () => import('./LiveMeetInviteEditPage')),
  route('/SelectLiveInviteInfo', () => import('./SelectLiveInviteInfoPage'), {
    transition: 'panel',
    overlay: true,
  }),
];
