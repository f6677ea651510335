import { route } from '../../../core/navigation';
import type { CustomRule, CycleEndPair } from '../../../host/protocol';

/**
 * The host app opens these pages. Dates are strings as in `formatToNormal`, by default the current time. Going back
 * returns `undefined`.
 */
declare module '../../../core/navigation' {
  interface Routes {
    /** Selects how a meeting recurs, as a `CycleType`. */
    '/SelectCycleType': {
      args: { cycleType: number; cycleInfo?: CustomRule | null; startTime?: string } | undefined;
      result: { cycleType: number; cycleInfo: CustomRule | null };
    };
    '/CustomCycle': {
      args: { cycleInfo?: CustomRule | null; startTime?: string } | undefined;
      result: CustomRule;
    };
    /** Selects when the recurrence ends. */
    '/CycleEndTime': {
      args: { defaultEndTime?: string; startTime?: string; cycleEnd?: CycleEndPair } | undefined;
      result: CycleEndPair;
    };
  }
}

const panel = { transition: 'panel', overlay: true } as const;

export default [
  route('/SelectCycleType', () => import('./SelectCycleTypePage'), panel),
  route('/CustomCycle', () => import('./CustomCyclePage'), panel),
  route('/CycleEndTime', () => import('./CycleEndTimePage'), panel),
];
