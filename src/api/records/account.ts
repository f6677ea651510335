import { displayName, fieldsOf, integer, record, string, type TypeOf } from './record';

/** The signed-in user. */
export const LoginDataModel = record({
  token: string,
  id: integer,
  ...fieldsOf(string, 'createdat', 'gender', 'status', 'trackingcode'),
  username: displayName,
  ...fieldsOf(string, 'utel', 'addgroupcheck'),
  ...fieldsOf(integer, 'abilityresult', 'locktime'),
  ...fieldsOf(string, 'avatar', 'realname', 'realidentity', 'uemail', 'birthday', 'adress', 'department'),
  ...fieldsOf(string, 'depposition', 'qq', 'weinumber'),
  regionid: integer,
  ...fieldsOf(string, 'deletedat', 'webpage', 'company', 'mnumber', 'passmodifyat'),
  meetingid: integer,
  /** The date and time at which the sign-in token expires. */
  activitytimeout: string,
});
export type LoginDataModel = TypeOf<typeof LoginDataModel>;

/** The account package, with the services and limits that it includes. */
export const AccountModel = record({
  ability_s: integer,
  ...fieldsOf(string, 'ability_s_not_used', 'ability_s_total', 'ability_s_used'),
  ...fieldsOf(integer, 'ability_t', 'ability_t_init', 'ability_t_num', 'ability_t_num_init', 'ability_type'),
  ...fieldsOf(integer, 'ability_v', 'id', 'userid'),
});
export type AccountModel = TypeOf<typeof AccountModel>;
