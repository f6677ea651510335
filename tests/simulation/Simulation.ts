import type { load } from './bundle';
import type { FaultyService } from './FaultyService';
import type { SimulatedTime } from './SimulatedTime';
import type { SimulationLog } from './SimulationLog';

/** What all users of a simulated meeting share. */
export interface Simulation {
  seed: number;
  time: SimulatedTime;
  log: SimulationLog;
  service: FaultyService;
  /** Loads the application into a simulated browser. */
  open: ReturnType<typeof load>;
  /** The instant meeting that the first user creates. Without it, the users meet in `SAMPLE_MEETING`. */
  instant?: { confid: string; settings: object };
}

/** The number of a meeting in the sample data that is always running. */
export const SAMPLE_MEETING = '10000001';
