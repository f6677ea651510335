import type { Openings } from '../../../tests/support/openings';
import { fill, keys, press } from '../../../tests/support/steps';

export default {
  '/HistoryHome': {},
  '/SearchHistoryHome': {
    over: '/HistoryHome',
    by: async (page) => {
      await press(page, '搜索');
      await fill(page, '主题、会议号、主持人等', '周会');
      await keys(page, 'Enter', 'Enter');
    },
  },
  '/HistoryDetail': { over: '/HistoryHome', by: (page) => press(page, /产品需求评审$/) },
  '/HistoryMeetMemberList': { over: '/HistoryDetail', by: (page) => press(page, /查看/) },
} satisfies Openings;
