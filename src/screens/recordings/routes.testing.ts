import type { Openings } from '../../../tests/support/openings';
import { keys, press } from '../../../tests/support/steps';

export default {
  '/HistoryMeetRecordList': {},
  '/SearchHistoryMeetRecordList': {
    over: '/HistoryMeetRecordList',
    by: async (page) => {
      await press(page, '搜索');
      await keys(page, 'Enter');
      await page.keyboard.insertText('周会');
      await keys(page, 'Enter');
    },
  },
  '/RecordDetail': { over: '/HistoryMeetRecordList', by: (page) => press(page, /^产品需求评审 /) },
  '/VideoPage': { over: '/RecordDetail', by: (page) => press(page, /^视频/) },
} satisfies Openings;
