import { md5 } from 'js-md5';
import { AppConfig } from '../core/AppConfig';
import { forgetInvitation } from '../core/invitation';
import { RecentlySaved } from '../core/RecentlySaved';
import { failed } from '../core/result';
import { isTv } from '../core/screen';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { NO_ACCOUNT, WRONG_CODE, WRONG_DATA } from './failures';
import { type Outcome, operation } from './operation';
import { AccountModel, LoginDataModel } from './records/account';
import { anyValue } from './records/record';
import { allItems, type Envelope, firstItem, parseReply, ReplyError } from './reply';
import { get, path, post, put, send } from './transport';

function readUser(reply: Envelope): LoginDataModel {
  const user = firstItem(anyValue)(reply);
  if (user === null) throw new ReplyError(WRONG_DATA);
  return LoginDataModel.read(user);
}

const saveUser = (user: LoginDataModel) => userDefault.saveLoginInfo(LoginDataModel.write(user));

const doLogin = operation(
  (query: { [key: string]: string }) =>
    put('/sso/v1/doLogin', undefined, {
      device: AppConfig.clientKind,
      ...query,
      apptoken: userDefault.pushToken.value || undefined,
    }),
  { read: readUser },
);

/** Checks the password, which is the first step of a sign-in. The second one is `verificationCodeLogin`. */
export const passwordLogin = ({ name, password }: { name: string; password: string }) =>
  doLogin({ name, pwd: md5(password), actiontype: 'login' });

/** Signs in with an SMS code. Removes the data of the previous user and stores the new one. */
async function signIn(query: { [key: string]: string }): Promise<Outcome<LoginDataModel>> {
  const user = await doLogin(query);
  if (user.ok) {
    session.signOut();
    saveUser(user.value);
  }
  return user;
}

interface ByCode {
  tel: string;
  code: string;
}

export const verificationCodeLogin = ({ tel, code }: ByCode) =>
  signIn({ name: tel, randomcode: code, actiontype: 'login' });

export const registeredAction = ({ tel, code }: ByCode) =>
  signIn({ name: tel, randomcode: code, actiontype: 'register' });

export const appleBind = ({ tel, code, appletoken }: ByCode & { appletoken: string }) =>
  signIn({ actiontype: 'applebind', appletoken, name: tel, randomcode: code });

export const weiXinBind = ({ tel, code, wxcode }: ByCode & { wxcode: string }) =>
  signIn({ actiontype: 'wxbind', wxcode, wxappid: AppConfig.weiXinAppId, name: tel, randomcode: code });

/** Requests a verification code by SMS or phone call. `validate` is the result of the captcha. */
export const getVerificationCode = operation(
  ({ tel, byMessage, validate }: { tel: string; byMessage: boolean; validate: string }) =>
    post('/sso/v1/randomcodes', {
      utel: tel,
      checkvalidate: !isTv.value,
      sendtype: byMessage ? 'message' : 'voice',
      validate,
      platform: 'qv',
    }),
  { read: () => '获取验证码成功' },
);

/** Returns whether the code is correct. */
export const checkVerificationCode = operation(
  ({ tel, code }: ByCode) =>
    get('/sso/v1/auth/randomcodes', { filter: JSON.stringify({ and: [{ utel: tel }, { code }] }) }),
  { read: (reply) => allItems(anyValue)(reply).length > 0 },
);

/** Changes the phone number that the user signs in with. */
export const updateAccount = operation(({ tel, code }: ByCode) =>
  put('/sso/v1/auth/users/updateutel', { randomcode: code, utel: tel }),
);

const closeAccount = operation(() =>
  put(path`/sso/v1/auth/users/status/${userDefault.userid.value}`, undefined, {
    fields: 'utel',
    status: 'D',
  }),
);

export async function cancellationAccount(code: string): Promise<Outcome<Envelope>> {
  const checked = await checkVerificationCode({ tel: userDefault.userTel.value ?? '', code });
  if (!checked.ok) return checked;
  return checked.value ? closeAccount() : failed(WRONG_CODE);
}

export const setupPassword = operation(
  ({ password, code }: { password: string; code: string }) =>
    put(
      '/sso/v1/auth/users/updatepassword',
      { password: md5(password), randomcode: code },
      { fields: 'id,username,password' },
    ),
  { read: () => '设置密码成功' },
);

const requestAccount = () => get('/psc/v1/query/ability/info', { userid: userDefault.userid.value });
const fetchAccountPackage = operation(requestAccount, {
  read(reply) {
    const account = firstItem(anyValue)(reply);
    if (account === null || Object.keys(account as object).length === 0) throw new ReplyError(NO_ACCOUNT);
    return AccountModel.read(account);
  },
});

/** Loads and stores the user's account package. */
export async function httpGetAccInfo(): Promise<Outcome<AccountModel>> {
  const account = await fetchAccountPackage();
  if (account.ok) userDefault.userSelectAccount.value = JSON.stringify(AccountModel.write(account.value));
  return account;
}

/** Signs out at once, without waiting for the service. */
export function loginOut() {
  forgetInvitation();
  send(put('/sso/v1/auth/users/logout', undefined, { satoken: userDefault.sessionid.value }));
  session.signOut();
}

/**
 * Sends a request only to check the sign-in token, also during a meeting. If the service rejects the token, it is
 * renewed.
 */
export const checkSignIn = operation(() => ({ ...requestAccount(), isAsUser: true }));

function requestUpdate(user: LoginDataModel) {
  const body = Object.fromEntries(
    Object.entries(LoginDataModel.write(user)).filter(([, value]) => value !== null),
  );
  return put('/sso/v1/auth/users/', body, { fields: ['id', ...Object.keys(body)].join() });
}
const updateUser = operation(requestUpdate, { read: readUser });

const savedFields = new RecentlySaved<LoginDataModel>();

/** Changes fields of the profile and stores the returned profile. The other fields stay as they are. */
export async function updateUserInfo(changes: LoginDataModel): Promise<Outcome<LoginDataModel>> {
  const user = await updateUser(changes);
  if (user.ok) {
    savedFields.add(changes);
    saveUser(user.value);
  }
  return user;
}

/**
 * Loads the profile, because the user may have changed it on another device. The service has no request for that, but
 * responds with the whole profile to an update without fields. A service may reject that with the status 401, so it isn't an
 * `operation`, which would end the sign-in.
 */
export async function loadProfile() {
  const reply = await send(requestUpdate({}), session.signal);
  const user = parseReply(reply?.body, readUser);
  // every user has a name, so an empty one means that this service returns only the fields of the request
  if (user.ok && user.value.username !== '') saveUser(Object.assign(user.value, ...savedFields.values));
}
