import { operation } from './operation';
import { SignInMemberListModel, SignInModel } from './records/rollCall';
import { firstItemString } from './reply';
import { get, path, post, put } from './transport';

/** Who is asked to answer a roll call. */
export enum SignInRange {
  participants = 0,
  audience = 1,
  both = 2,
}

interface RollCall {
  userid: string;
  ctype: SignInRange;
  /** The roll call ends after this number of seconds. 0 is no limit. */
  timing: number;
  /** The labels of the fields that members fill in. */
  names: string[];
}

/** The service accepts the time limit only with a decimal point, as in 300.0. */
const stringify = (body: { timing?: number; [key: string]: unknown }) =>
  JSON.stringify(body).replace(/"timing":(\d+)(?=[,}])/, '"timing":$1.0');

const emptyFields = (names: string[]) => names.map((name) => ({ text: name, value: '' }));

const readId = { read: firstItemString('id') };

/** Starts a roll call and returns its id. */
export const createSignIn = operation(
  ({ userid, ctype, timing, names }: RollCall) =>
    post(
      '/khm/v1/signm/',
      stringify({ userid, ctype, timing: timing || undefined, extends: emptyFields(names) }),
    ),
  readId,
);

export const updateSignIn = operation(
  ({ id, userid, ctype, timing, names }: RollCall & { id: string }) =>
    put('/khm/v1/signm/', stringify({ mid: id, userid, ctype, timing, extends: emptyFields(names) })),
  readId,
);

export const querySignIn = operation((id: string) => get(path`/khm/v1/signm/${id}`), {
  read: SignInModel.read,
});

/** Loads a roll call together with the answer of one user. */
export const queryUserSignIn = operation(
  ({ id, userid }: { id: string; userid: string | undefined }) =>
    get('/khm/v1/signm', { filter: JSON.stringify({ and: [{ mid: id }, { userid }] }) }),
  { read: SignInModel.read },
);

/** Loads the answers to a roll call. */
export const querySignInMemberList = operation(
  (id: string) => get('/khm/v1/signresult', { filter: JSON.stringify({ and: [{ mid: id }] }) }),
  { read: SignInMemberListModel.read },
);

export const stopSignIn = operation(({ confid, signinid }: { confid: string; signinid: string }) =>
  put('/mtc/v1/confsigninends', { confid, signinid }),
);
