import { MemberDataModel } from './member';
import { fieldsOf, integer, listOf, record, string, type TypeOf } from './record';

/** A group of a template in the format of the account service. */
export const TDetails = record({
  ...fieldsOf(integer, 'id', 'ruleid'),
  ...fieldsOf(string, 'groupname', 'groupvalue'),
  groupsort: integer,
});
export type TDetails = TypeOf<typeof TDetails>;

/** A template in the format of the account service. */
export const TemplateHttpModel = record({
  ...fieldsOf(integer, 'id', 'userid'),
  rulename: string,
  shareuserid: integer,
  details: listOf(TDetails),
});
export type TemplateHttpModel = TypeOf<typeof TemplateHttpModel>;

/** One breakout group of a template. */
export const TGroupinfo = record({
  ...fieldsOf(string, 'tid', 'gid', 'gindex', 'gname'),
  /** User ids. */
  uid: listOf(string),
  memberList: listOf(MemberDataModel),
  liveMemberList: listOf(MemberDataModel),
});
export type TGroupinfo = TypeOf<typeof TGroupinfo>;

/** A saved set of breakout groups for later meetings. */
export const TemplateModel = record({
  ...fieldsOf(string, 'tid', 'tname', 'seq'),
  /** "1" if members can choose their group. */
  isallowfreejoingroup: string,
  groupinfo: listOf(TGroupinfo),
});
export type TemplateModel = TypeOf<typeof TemplateModel>;
