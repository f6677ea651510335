/** What a webinar asks its viewers for, and tells them. */
export interface MeetingLiveOptionsModel {
  /** What they fill in on entering: letters of `FIELDS`. */
  needFillIn: string;
  introduction: string;
  /** "1" tells nobody how many watch. */
  hideCount: string;
  /** "0" counts who is online, "1" everybody who has come. */
  countType: string;
}

const NO_INTRODUCTION = '暂无';

export const newLiveOptions = (): MeetingLiveOptionsModel => ({
  needFillIn: 'nc',
  introduction: NO_INTRODUCTION,
  hideCount: '0',
  countType: '0',
});

export const FIELDS = Object.entries({ n: '姓名', c: '单位', t: '手机号' });

/** What can be told of the viewers' number. */
export const COUNTS = [
  { id: '0', title: '实际人数', subTitle: '显示实际在线观看人数', text: '显示实际人数' },
  { id: '1', title: '累计人数', subTitle: '不同时段观看人数的总和', text: '显示累计人数' },
  { id: '2', title: '不显示人数', subTitle: '不显示实际在线观看人数', text: '不显示人数' },
];

export const countOf = ({ hideCount, countType }: MeetingLiveOptionsModel) =>
  hideCount === '0' ? countType : '2';

export const countText = (options: MeetingLiveOptionsModel) =>
  COUNTS.find(({ id }) => id === countOf(options))?.text ?? '';

/** While it is hidden, the kind of number is remembered. */
export const withCount = (options: MeetingLiveOptionsModel, id: string): MeetingLiveOptionsModel =>
  id === '2' ? { ...options, hideCount: '1' } : { ...options, hideCount: '0', countType: id };

export const introductionOf = ({ introduction }: MeetingLiveOptionsModel) =>
  introduction === NO_INTRODUCTION ? '' : introduction;
