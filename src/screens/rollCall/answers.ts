import type { SignInMember, SignInMembersData } from '../../api/records/rollCall';

/** Somebody who signed in, in the meeting or as a webinar's viewer. */
export interface SignedIn extends SignInMember {
  isViewer: boolean;
}

export const everybodyIn = ({ normal_user = [], live_user = [] }: SignInMembersData): SignedIn[] => [
  ...normal_user.map((person) => ({ ...person, isViewer: false })),
  ...live_user.map((person) => ({ ...person, isViewer: true })),
];

/** What somebody filled in, by the labels of the form. */
export const answersOf = ({ extends: fields = [] }: SignInMember): ReadonlyMap<string, string> =>
  new Map(fields.map(({ text = '', value = '' }) => [text, value]));

/** An exported list: a column for each label that anybody has, below one head. */
export function tableOf(people: readonly SignedIn[]) {
  const answers = people.map(answersOf);
  const labels = [...new Set(answers.flatMap((filledIn) => [...filledIn.keys()]))];
  return {
    heads: ['签到人', '签到时间', ...(labels.length ? [{ text: '签到详情', columns: labels.length }] : [])],
    rows: [
      ['', '', ...labels],
      ...people.map(({ username = '', dt_ctime = '' }, at) => [
        username,
        dt_ctime,
        ...labels.map((label) => answers[at]?.get(label) ?? ''),
      ]),
    ],
  };
}
