import { displayName, fieldsOf, integer, listOf, record, string, type TypeOf } from './record';

/** A field of a roll call: its label and the entered value. */
export const Extends = record(fieldsOf(string, 'text', 'value'));
export type Extends = TypeOf<typeof Extends>;

export const SignInData = record({
  ...fieldsOf(string, 'id', 'state', 'dt_ctime', 'timing', 'ctype', 'run_timing'),
  extends: listOf(Extends),
  issign: string,
});
export type SignInData = TypeOf<typeof SignInData>;

/** The response for one roll call. Unlike in other responses, `data` is an object. */
export const SignInModel = record({ result: integer, data: SignInData });
export type SignInModel = TypeOf<typeof SignInModel>;

/** The answer of one member. */
export const SignInMember = record({
  ...fieldsOf(string, 'id', 'ctype', 'dt_ctime'),
  extends: listOf(Extends),
  userid: string,
  username: displayName,
  ...fieldsOf(string, 'mid', 'meetingno'),
});
export type SignInMember = TypeOf<typeof SignInMember>;

export const SignInMembersData = record({
  normal_user: listOf(SignInMember),
  live_user: listOf(SignInMember),
});
export type SignInMembersData = TypeOf<typeof SignInMembersData>;

export const SignInMemberListModel = record({
  ...fieldsOf(integer, 'result', 'totalelements', 'totalpages', 'pageindex', 'rowcount'),
  data: SignInMembersData,
});
export type SignInMemberListModel = TypeOf<typeof SignInMemberListModel>;
