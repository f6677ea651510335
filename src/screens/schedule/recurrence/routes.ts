import { route } from '../../../core/navigation';
import type { CustomRule, CycleEndPair } from '../../../host/protocol';

/**
 * Made for the host application: a date is a text of `formatToNormal`, and where none is given it is now. A step back
 * answers nothing.
 */
declare module '../../../core/navigation' {
  interface Routes {
    /** How a meeting comes again, as a `CycleType`. */
    '/SelectCycleType': {
      args: { cycleType: number; cycleInfo?: CustomRule | null; startTime?: string } | undefined;
      result: { cycleType: number; cycleInfo: CustomRule | null };
    };
    '/CustomCycle': {
      args: { cycleInfo?: CustomRule | null; startTime?: string } | undefined;
      result: CustomRule;
    };
    /** When that ends. */
    '/CycleEndTime': {
      args: { defaultEndTime?: string; startTime?: string; cycleEnd?: CycleEndPair } | undefined;
      result: CycleEndPair;
    };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/SelectCycleType', () => import('./SelectCycleTypePage'), look),
  route('/CustomCycle', () => import('./CustomCyclePage'), look),
  route('/CycleEndTime', () => import('./CycleEndTimePage'), look),
];
