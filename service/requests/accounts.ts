import { randomInt, randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { ResultCode } from '../../src/api/resultCodes';
import { clock } from '../../src/core/clock';
import { toWire } from '../../src/core/dates';
import { authenticateRenewal } from '../identity';
import { filter, name, optionalText, text } from '../input';
import type { MeetingServer } from '../MeetingServer';
import { removeMembersOfSession, sessionsOf } from '../presence';
import { Refusal } from '../Refusal';
import { route } from '../router';
import type { Store, User } from '../Store';
import { signInSeconds, signToken } from '../tokens';

const CODE_LIFETIME_MS = 10 * 60_000;
const MAX_WRONG_CODES = 10;
/**
 * After too many wrong codes, the service rejects all codes for this time. Those of all phone numbers count, because a
 * web page of another origin could otherwise guess the code of one new number after the other.
 */
const WRONG_CODES_TIMEOUT_MS = 60 * 60_000;
const phone = v.pipe(v.string(), v.regex(/^\d{5,15}$/));
const passwordDigest = v.pipe(v.string(), v.regex(/^[0-9a-f]{32}$/));

export const findUser = (store: Store, utel: string) =>
  [...store.users.values()].find((user) => user.utel === utel && !user.closed);

function codeMatches(store: Store, utel: string, code: string): boolean {
  const sentCode = store.codes.get(utel);
  if (!sentCode || sentCode.until < clock.now()) return false;
  const recentWrongCodes = store.wrongCodeTimes.filter((at) => at > clock.now() - WRONG_CODES_TIMEOUT_MS);
  if (recentWrongCodes.length >= MAX_WRONG_CODES) return false;
  if (sentCode.code !== code) store.wrongCodeTimes.push(clock.now());
  return sentCode.code === code;
}

/**
 * Throws if the code is wrong. A code can be used several times until it expires, because some actions take several
 * requests.
 */
function requireCode(store: Store, utel: string, code: string) {
  if (!codeMatches(store, utel, code)) throw new Refusal(ResultCode.wrongCode, '验证码错误');
}

function userRecord({ variants }: MeetingServer, { password, closed, configuration, ...record }: User) {
  const expiry = new Date(clock.now() + signInSeconds(variants) * 1000);
  return { ...record, token: null as string | null, activitytimeout: toWire(expiry) };
}

export const signIn = (server: MeetingServer, user: User, session: string = randomUUID()) => ({
  ...userRecord(server, user),
  token: signToken({ user: user.id, session }),
});

/** Throws unless the user has just verified their phone number with another request. */
function requireVerifiedPhone(store: Store, { utel }: User) {
  const sentCode = store.codes.get(utel);
  if (!sentCode?.checked || sentCode.until < clock.now())
    throw new Refusal(ResultCode.wrongCode, '请先验证手机号');
}

function newUser(store: Store, utel: string): User {
  const id = Math.max(...store.users.keys()) + 1;
  const user = {
    id,
    utel,
    username: `用户${utel.slice(-4)}`,
    meetingid: 20_000_000 + id,
    password: '',
    configuration: new Map<number, string>(),
  };
  store.users.set(id, user);
  return user;
}

/**
 * Returns the user of a phone number that was verified with a code. Creates an account if there is none, except for
 * "login".
 */
function userByCode(store: Store, actiontype: string, utel: string, code: string): User {
  requireCode(store, utel, code);
  const user = findUser(store, utel);
  if (actiontype === 'register' && user)
    throw new Refusal(ResultCode.phoneIsTaken, '您的手机号已注册，请您登录');
  if (actiontype === 'login' && !user) throw new Refusal(702503, '该手机号尚未注册');
  return user ?? newUser(store, utel);
}

/** The fields of the profile that users may change. */
const profile = v.entriesFromList(
  [
    'gender',
    'avatar',
    'uemail',
    'birthday',
    'adress',
    'department',
    'depposition',
    'company',
    'mnumber',
    'qq',
    'weinumber',
    'webpage',
    'realname',
    'addgroupcheck',
  ] as const,
  v.optional(v.string()),
);

function endSignIn(server: MeetingServer, session: string) {
  server.store.signedOut.add(session);
  removeMembersOfSession(server, session);
}

export const accountRoutes = [
  route(
    'PUT /sso/v1/doLogin',
    {
      name: text,
      actiontype: v.picklist(['login', 'register', 'applebind', 'wxbind']),
      pwd: v.optional(text),
      randomcode: v.optional(text),
    },
    ({ server, input: { name, actiontype, pwd, randomcode } }) => {
      const { store } = server;
      if (randomcode !== undefined)
        return { data: [signIn(server, userByCode(store, actiontype, name, randomcode))] };
      const user = findUser(store, name);
      if (!user?.password || user.password !== pwd) throw new Refusal(702501, '账号或密码错误');
      return { data: [userRecord(server, user)] }; // the client gets a token when it sends the SMS code
    },
    { isPublic: true },
  ),

  route(
    'POST /sso/v1/randomcodes',
    {
      utel: phone,
      checkvalidate: v.optional(v.boolean(), true),
      validate: optionalText,
      sendtype: optionalText,
    },
    ({ server: { store, log }, input: { utel, checkvalidate, validate } }) => {
      if (checkvalidate && !validate) throw new Refusal(702504, '请先完成安全验证');
      const code = String(randomInt(10_000)).padStart(4, '0');
      store.codes.set(utel, { code, until: clock.now() + CODE_LIFETIME_MS });
      log(`短信验证码 ${utel}: ${code}`);
    },
    { isPublic: true },
  ),

  route('GET /sso/v1/auth/randomcodes', { filter }, ({ server: { store }, input: { filter } }) => {
    const utel = String(filter.utel ?? '');
    if (!codeMatches(store, utel, String(filter.code ?? ''))) return { data: [] };
    store.codes.get(utel)!.checked = true;
    return { data: [{ utel }] };
  }),

  route(
    'PUT /sso/v1/auth/users/updateutel',
    { randomcode: text, utel: phone },
    ({ server: { store }, user, input: { randomcode, utel } }) => {
      requireVerifiedPhone(store, user);
      requireCode(store, utel, randomcode);
      if (findUser(store, utel)) throw new Refusal(ResultCode.phoneIsTaken, '该手机号已被使用');
      user.utel = utel;
    },
  ),

  route(
    'PUT /sso/v1/auth/users/updatepassword',
    { randomcode: text, password: passwordDigest },
    ({ server: { store }, user, input: { randomcode, password } }) => {
      requireCode(store, user.utel, randomcode);
      user.password = password;
      user.passmodifyat = toWire(new Date(clock.now()));
    },
  ),

  route(
    'PUT /sso/v1/auth/users/status/:id',
    { status: v.literal('D') },
    ({ server, user, params, claims }) => {
      if (params.id !== String(user.id)) throw new Refusal(700403, '无权操作');
      requireVerifiedPhone(server.store, user);
      user.closed = true;
      for (const session of [claims.session, ...sessionsOf(server, user)]) endSignIn(server, session);
    },
  ),

  route('PUT /sso/v1/auth/users/logout', {}, ({ server, claims }) => endSignIn(server, claims.session)),

  route(
    'PUT /sso/v1/auth/users',
    { username: v.optional(name), ...profile },
    ({ server, user, claims, input }) => {
      Object.assign(user, input);
      return { data: [signIn(server, user, claims.session)] };
    },
  ),

  route(
    'PUT /sso/v1/auth/token/refresh',
    { token: text },
    ({ server, input }) => {
      const { user, claims } = authenticateRenewal(server, input.token);
      const { token } = signIn(server, user, claims.session);
      return { data: [{ token, activitytimeout: signInSeconds(server.variants) }] };
    },
    { isPublic: true },
  ),

  route('GET /psc/v1/query/ability/info', {}, ({ user }) => ({ data: [accountPackage(user)] })),
];

const accountPackage = ({ id }: User) => ({
  ability_s: 102_400,
  ability_s_not_used: '92.6GB',
  ability_s_total: '100GB',
  ability_s_used: '7.4GB',
  ability_t: 6000,
  ability_t_init: 6000,
  ability_t_num: 0,
  ability_t_num_init: 0,
  ability_type: 1,
  ability_v: 1000,
  id: 50_000 + id,
  userid: id,
});
