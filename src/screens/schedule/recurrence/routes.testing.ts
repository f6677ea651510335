import type { Openings } from '../../../../tests/support/openings';

const startTime = '2026-03-06 10:00:00';

export default {
  '/SelectCycleType': { args: { cycleType: 3, startTime } },
  '/CustomCycle': { args: { startTime, cycleInfo: { cycleCustomType: 2, cycleCustomOption: [5] } } },
  '/CycleEndTime': { args: { startTime, defaultEndTime: '2026-03-12 23:59:59', cycleEnd: [1, 5] } },
} satisfies Openings;
