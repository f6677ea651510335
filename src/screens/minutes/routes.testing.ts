import type { Openings } from '../../../tests/support/openings';

const content =
  '<p>下周三发布，见<a href="https://example.com">计划</a></p><ul><li>客户反馈由市场部汇总</li></ul>';
const args = {
  detailModel: {
    seqid: '1',
    theme: '周会',
    starttime: '2026-03-04 10:00:00',
    summary: JSON.stringify({ content, publisher: '张三', number: '12' }),
  },
  memberCount: 3,
};

export default {
  '/CreateMeetingSummary': { args },
  '/MeetingSummaryPreview': { args },
} satisfies Openings;
