import { route } from '../../core/navigation';
import type { Option } from '../../ui/lists/ChoicePanel';
import type { SetSelectShowType } from './choices';

declare module '../../core/navigation' {
  interface Routes {
    '/CreateMeetingSet': { args: { type: 'normal' } };
    /** Chooses the value of a setting; answers the chosen option, whose id is the value. */
    '/CreateMeetingSelect': {
      args:
        | {
            showType: SetSelectShowType;
            /** The value as it is now. */
            selectId?: string;
            /** Saves a choice before its tick moves, or refuses it, as a switch does. */
            save?: (id: string) => unknown;
          }
        | undefined;
      result: Option;
    };
  }
}

export default [
  route('/CreateMeetingSelect', () => import('./CreateMeetingSelectPage'), {
    transition: 'panel',
    overlay: true,
  }),
];
