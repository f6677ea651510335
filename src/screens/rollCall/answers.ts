import type { SignInMember, SignInMembersData } from '../../api/records/rollCall';
import { formatToNormal, fromWire } from '../../core/dates';

/** Somebody who signed in, in the meeting or as a webinar's viewer. */
export interface SignedIn extends SignInMember {
  isViewer: boolean;
  time: Date | undefined;
}

/** Who comes without an id is still somebody of their own. */
const signedIn = (people: readonly SignInMember[] = [], isViewer: boolean) =>
  people.map(
    (person, at): SignedIn => ({
      ...person,
      id: person.id || `at ${at}`,
      isViewer,
      time: fromWire(person.dt_ctime),
    }),
  );

export const everybodyIn = ({ normal_user, live_user }: SignInMembersData) => [
  ...signedIn(normal_user, false),
  ...signedIn(live_user, true),
];

export const keyOf = ({ isViewer, id }: SignedIn) => `${isViewer} ${id}`;

/** 2024-03-05 09:07:03 */
export const timeOf = ({ time }: SignedIn) => (time ? formatToNormal(time) : '');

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
      ...people.map((person, at) => [
        person.username ?? '',
        timeOf(person),
        ...labels.map((label) => answers[at]?.get(label) ?? ''),
      ]),
    ],
  };
}
