import { ConferenceType, conferenceName } from '../../api/records/meeting';
import type { Option } from '../../ui/lists/ChoicePanel';

type Choice = Option & { id: string };

export interface OptionList {
  title: string;
  caption: string;
  options: readonly Choice[];
  /** The index of the option that is shown if the value is unknown. */
  fallback?: number;
}

const createOptions = (first: number, titles: string[], notes = titles.map((title) => `已选择 ${title}`)) =>
  titles.map((title, at): Choice => ({ id: `${first + at}`, title, note: notes[at] }));

export const OPTION_LISTS = {
  meetType: {
    title: '类型',
    caption: '选择召开的会议类型',
    options: createOptions(0, [ConferenceType.video, ConferenceType.webinar].map(conferenceName)),
    fallback: 1,
  },
  meetAccont: { title: '账户', caption: '选择开始使用的账户', options: [] },
  muteType: {
    title: '成员静音',
    caption: '选择成员静音类型',
    options: createOptions(0, ['不静音', '全体静音', '多于6人静音']),
    fallback: 0,
  },
  recordType: {
    title: '云录制',
    caption: '选择云录制类型',
    options: createOptions(1, ['演讲者模式', '画廊模式']),
    fallback: 1,
  },
  groupAllot: {
    title: '分配方式',
    caption: '选择分组内成员的分配方式',
    options: createOptions(0, ['自动分配', '手动分配', '允许参会人选择讨论组'], []),
  },
  groupCreate: {
    title: '创建',
    caption: '选择创建分组的类型',
    options: createOptions(
      0,
      ['分组显示', '分组讨论'],
      ['创建时仅分组，不开始分组讨论', '创建分组并开始分组讨论'],
    ),
    fallback: 0,
  },
} satisfies Record<string, OptionList>;

export type SetSelectShowType = keyof typeof OPTION_LISTS;
