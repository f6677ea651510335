import type { Openings } from '../../../tests/support/openings';

export default {
  '/CreateMeetingSet': {},
  '/CreateMeetingSelect': { args: { showType: 'muteType', selectId: '1' } },
} satisfies Openings;
