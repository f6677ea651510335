import { readJson } from '../core/json';
import { userDefault } from '../core/UserDefault';
import type { AccountModel } from './records/account';

/** Returns the id of the account package that the user's meetings belong to, or "-1" without one. */
export const accountId = () => String(readJson<AccountModel>(userDefault.userSelectAccount.value)?.id ?? -1);
