import { MemberDataModel } from './member';
import { all, integer, listOf, record, type TypeOf, text } from './record';

/** A group of a template in the format of the account service. */
export const TDetails = record({
  ...all(integer, 'id', 'ruleid'),
  ...all(text, 'groupname', 'groupvalue'),
  groupsort: integer,
});
export type TDetails = TypeOf<typeof TDetails>;

/** A template in the format of the account service. */
export const TemplateHttpModel = record({
  ...all(integer, 'id', 'userid'),
  rulename: text,
  shareuserid: integer,
  details: listOf(TDetails),
});
export type TemplateHttpModel = TypeOf<typeof TemplateHttpModel>;

export const TGroupinfo = record({
  ...all(text, 'tid', 'gid', 'gindex', 'gname'),
  /** User ids. */
  uid: listOf(text),
  memberList: listOf(MemberDataModel),
  liveMemberList: listOf(MemberDataModel),
});
export type TGroupinfo = TypeOf<typeof TGroupinfo>;

/** A saved set of breakout groups for later meetings. */
export const TemplateModel = record({
  ...all(text, 'tid', 'tname', 'seq'),
  /** "1" if members can choose their group. */
  isallowfreejoingroup: text,
  groupinfo: listOf(TGroupinfo),
});
export type TemplateModel = TypeOf<typeof TemplateModel>;
