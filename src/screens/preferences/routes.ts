import { route } from '../../core/navigation';
import type { Option } from '../../ui/lists/ChoicePanel';
import type { InstantMeeting } from '../schedule/instant/InstantMeeting';
import type { SetSelectShowType } from './choices';

declare module '../../core/navigation' {
  interface Routes {
    /** The defaults for joining, or the settings of the `meeting` that is about to start. */
    '/CreateMeetingSet': { args: { meeting: InstantMeeting } | undefined };
    /** Chooses the value of a setting; answers the chosen option, whose id is the value. */
    '/CreateMeetingSelect': {
      args:
        | {
            showType: SetSelectShowType;
            /** The value as it is now, or what tells it as long as the page is open. */
            selectId?: string | (() => string | undefined);
            /** Saves a choice before its tick moves, or refuses it, as a switch does. */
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
