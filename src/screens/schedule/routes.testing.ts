import type { Openings } from '../../../tests/support/openings';
import { press } from '../../../tests/support/steps';

export default {
  '/CreatOrderMeeting': {},
  '/OrderMeetingDetails': { by: (page) => press(page, /每日站会/), opensOn: '开始会议' },
  '/CycleMeetList': { over: '/OrderMeetingDetails', by: (page) => press(page, /剩余/) },
  '/TvSelectCalendar': {},
} satisfies Openings;
