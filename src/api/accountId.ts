import { readJson } from '../core/json';
import { userDefault } from '../core/UserDefault';
import type { AccountModel } from './records/account';

/** The id of the account package that meetings run under. */
export const accountId = () => String(readJson<AccountModel>(userDefault.userSelectAccount.value)?.id ?? -1);
