import { route } from '../../core/navigation';
import type { Option } from '../../ui/lists/ChoicePanel';
import type { InstantMeeting } from '../schedule/instant/InstantMeeting';
import type { SetSelectShowType } from './choices';

declare module '../../core/navigation' {
  interface Routes {
    /** The default settings for all meetings, or those of one instant `meeting`. */
    '/CreateMeetingSet': { args: { meeting: InstantMeeting } | undefined };
    /** Selects the value of a setting. Returns the selected option, whose id is the value. */
    '/CreateMeetingSelect': {
      args:
        | {
            showType: SetSelectShowType;
            /** The current value, or a function that returns it while the page is open. */
            selectId?: string | (() => string | undefined);
            /** Saves the selected value. If it returns false or a failed result, the selection stays as it was. */
            save?: (id: string) => unknown;
          }
        | undefined;
      result: Option;
    };
  }
}

export default [
  route('/CreateMeetingSet', () => import('./CreateMeetingSetPage'), {
    transition: 'up',
  }),
  route('/CreateMeetingSelect', () => import('./CreateMeetingSelectPage'), {
    transition: 'panel',
    overlay: true,
  }),
];
