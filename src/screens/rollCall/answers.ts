import type { SignInMember, SignInMembersData } from '../../api/records/rollCall';
import { formatToNormal, fromWire } from '../../core/dates';

/** A person who answered a roll call, as a member of the meeting or a viewer of the webinar. */
export interface Respondent extends SignInMember {
  isViewer: boolean;
  time: Date | undefined;
}

/** Without an id from the service, a person gets their position as id. */
const respondentsIn = (people: readonly SignInMember[] = [], isViewer: boolean) =>
  people.map(
    (person, index): Respondent => ({
      ...person,
      id: person.id || `at ${index}`,
      isViewer,
      time: fromWire(person.dt_ctime),
    }),
  );

export const allRespondents = ({ normal_user, live_user }: SignInMembersData) => [
  ...respondentsIn(normal_user, false),
  ...respondentsIn(live_user, true),
];

export const keyOf = ({ isViewer, id }: Respondent) => `${isViewer} ${id}`;

/** When a person answered, for example 2024-03-05 09:07:03. */
export const timeOf = ({ time }: Respondent) => (time ? formatToNormal(time) : '');

/** The answers of a person, by the labels of the form. */
export const answersOf = ({ extends: fields = [] }: SignInMember): ReadonlyMap<string, string> =>
  new Map(fields.map(({ text = '', value = '' }) => [text, value]));

/** The exported spreadsheet, with a column for each label that anyone has answered. */
export function tableOf(people: readonly Respondent[]) {
  const answers = people.map(answersOf);
  const labels = [...new Set(answers.flatMap((answer) => [...answer.keys()]))];
  return {
    heads: ['签到人', '签到时间', ...(labels.length ? [{ text: '签到详情', columns: labels.length }] : [])],
    rows: [
      ['', '', ...labels],
      ...people.map((person, index) => [
        person.username ?? '',
        timeOf(person),
        ...labels.map((label) => answers[index]?.get(label) ?? ''),
      ]),
    ],
  };
}
