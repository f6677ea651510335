/** The options of a webinar: what viewers have to enter, and what they see. */
export interface MeetingLiveOptionsModel {
  /** The fields that viewers fill in when they join, as letters of `FIELDS`. */
  needFillIn: string;
  introduction: string;
  /** "1" hides the number of viewers. */
  hideCount: string;
  /** "0" shows the current viewers, "1" all who have joined so far. */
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

/** The choices for the displayed number of viewers. */
export const COUNTS = [
  { id: '0', title: '实际人数', subTitle: '显示实际在线观看人数', text: '显示实际人数' },
  { id: '1', title: '累计人数', subTitle: '不同时段观看人数的总和', text: '显示累计人数' },
  { id: '2', title: '不显示人数', subTitle: '不显示实际在线观看人数', text: '不显示人数' },
];

/** Returns the `id` of the selected choice in `COUNTS`. */
export const selectedCount = ({ hideCount, countType }: MeetingLiveOptionsModel) =>
  hideCount === '0' ? countType : '2';

export const countText = (options: MeetingLiveOptionsModel) =>
  COUNTS.find(({ id }) => id === selectedCount(options))?.text ?? '';

/** Sets the displayed number. Hiding it keeps `countType` for later. */
export const withCount = (options: MeetingLiveOptionsModel, id: string): MeetingLiveOptionsModel =>
  id === '2' ? { ...options, hideCount: '1' } : { ...options, hideCount: '0', countType: id };

export const introductionOf = ({ introduction }: MeetingLiveOptionsModel) =>
  introduction === NO_INTRODUCTION ? '' : introduction;
