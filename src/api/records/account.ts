import { all, integer, name, record, type TypeOf, text } from './record';

/** The signed-in user. */
export const LoginDataModel = record({
  token: text,
  id: integer,
  ...all(text, 'createdat', 'gender', 'status', 'trackingcode'),
  username: name,
  ...all(text, 'utel', 'addgroupcheck'),
  ...all(integer, 'abilityresult', 'locktime'),
  ...all(text, 'avatar', 'realname', 'realidentity', 'uemail', 'birthday', 'adress', 'department'),
  ...all(text, 'depposition', 'qq', 'weinumber'),
  regionid: integer,
  ...all(text, 'deletedat', 'webpage', 'company', 'mnumber', 'passmodifyat'),
  meetingid: integer,
  /** The date and time at which the sign-in expires. */
  activitytimeout: text,
});
export type LoginDataModel = TypeOf<typeof LoginDataModel>;

/** The account package, with the services and limits that it includes. */
export const AccountModel = record({
  ability_s: integer,
  ...all(text, 'ability_s_not_used', 'ability_s_total', 'ability_s_used'),
  ...all(integer, 'ability_t', 'ability_t_init', 'ability_t_num', 'ability_t_num_init', 'ability_type'),
  ...all(integer, 'ability_v', 'id', 'userid'),
});
export type AccountModel = TypeOf<typeof AccountModel>;
