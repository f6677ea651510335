import type { Openings } from '../../../tests/support/openings';
import { fill, keys, press } from '../../../tests/support/steps';

export default {
  '/HistoryMeetRecordList': {},
  '/SearchHistoryMeetRecordList': {
    over: '/HistoryMeetRecordList',
    by: async (page) => {
      await press(page, '搜索');
      await fill(page, '主题、主持人', '周会');
      await keys(page, 'Enter', 'Enter');
    },
  },
  '/RecordDetail': { over: '/HistoryMeetRecordList', by: (page) => press(page, /^产品需求评审 /) },
  '/VideoPage': {
    over: '/RecordDetail',
    by: async (page) => {
      await press(page, /^视频/);
      // the page that it covers may have a slider as well
      const videoPage = page.locator('[data-page="/VideoPage"]');
      await videoPage.getByRole('slider', { disabled: false }).waitFor();
    },
  },
} satisfies Openings;
