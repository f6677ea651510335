import type { Openings } from '../../../tests/support/openings';

export default {
  '/TvSelectCalendar': {},
} satisfies Openings;
