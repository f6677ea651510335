import { operation } from './operation';
import { SignInMemberListModel, SignInModel } from './records/rollCall';
import { firstText } from './reply';
import { get, path, post, put } from './transport';

/** Whom a sign-in task asks. */
export enum SignInRange {
  participants = 0,
  audience = 1,
  both = 2,
}

interface Task {
  userid: string;
  ctype: SignInRange;
  /** Seconds until it ends by itself; 0 for no limit. */
  timing: number;
  /** The labels of the fields that people fill in. */
  names: string[];
}

/** The service reads the limit as a fraction only: 300.0. */
const write = (body: { timing?: number; [key: string]: unknown }) =>
  JSON.stringify(body).replace(/"timing":(\d+)(?=[,}])/, '"timing":$1.0');

const form = (names: string[]) => names.map((name) => ({ text: name, value: '' }));

const taskId = { read: firstText('id') };

/** Answers the new task's id. */
export const createSignIn = operation(
  ({ userid, ctype, timing, names }: Task) =>
    post('/khm/v1/signm/', write({ userid, ctype, timing: timing || undefined, extends: form(names) })),
  taskId,
);

export const updateSignIn = operation(
  ({ id, userid, ctype, timing, names }: Task & { id: string }) =>
    put('/khm/v1/signm/', write({ mid: id, userid, ctype, timing, extends: form(names) })),
  taskId,
);

export const querySignIn = operation((id: string) => get(path`/khm/v1/signm/${id}`), {
  read: SignInModel.read,
});

/** A task as it is for one user, who may have signed in already. */
export const queryUserSignIn = operation(
  ({ id, userid }: { id: string; userid: string | undefined }) =>
    get('/khm/v1/signm', { filter: JSON.stringify({ and: [{ mid: id }, { userid }] }) }),
  { read: SignInModel.read },
);

/** Who has signed in. */
export const querySignInMemberList = operation(
  (id: string) => get('/khm/v1/signresult', { filter: JSON.stringify({ and: [{ mid: id }] }) }),
  { read: SignInMemberListModel.read },
);

export const stopSignIn = operation(({ confid, signinid }: { confid: string; signinid: string }) =>
  put('/mtc/v1/confsigninends', { confid, signinid }),
);
