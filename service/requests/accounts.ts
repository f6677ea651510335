import { randomInt, randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { ResultCode } from '../../src/api/resultCodes';
import { clock } from '../../src/core/clock';
import { toWire } from '../../src/core/dates';
import { bearerOf } from '../identity';
import { filter, name, optionalText, text } from '../input';
import { leaveAll, sessionsOf } from '../presence';
import { Refusal } from '../Refusal';
import { route } from '../router';
import type { Site } from '../Site';
import { lasts, signToken } from '../tokens';
import type { User, World } from '../World';

const codeLife = 10 * 60_000;
/** So long after the tenth wrong code none is taken. */
const triesCount = 60 * 60_000;
const phone = v.pipe(v.string(), v.regex(/^\d{5,15}$/));
const passwordDigest = v.pipe(v.string(), v.regex(/^[0-9a-f]{32}$/));

export const findUser = (world: World, utel: string) =>
  [...world.users.values()].find((user) => user.utel === utel && !user.closed);

function codeMatches(world: World, utel: string, code: string): boolean {
  const sent = world.codes.get(utel);
  if (!sent || sent.until < clock.now()) return false;
  if (sent.wrongTries.filter((at) => at > clock.now() - triesCount).length >= 10) return false;
  if (sent.code !== code) sent.wrongTries.push(clock.now());
  return sent.code === code;
}

/** A code serves every step of its road, so it stays valid for its time. */
function requireCode(world: World, utel: string, code: string) {
  if (!codeMatches(world, utel, code)) throw new Refusal(ResultCode.wrongCode, '验证码错误');
}

function userRecord({ otherwise }: Site, { password, closed, configuration, ...record }: User) {
  const expiry = new Date(clock.now() + lasts(otherwise) * 1000);
  return { ...record, token: null as string | null, activitytimeout: toWire(expiry) };
}

export const signIn = (site: Site, user: User, session: string = randomUUID()) => ({
  ...userRecord(site, user),
  token: signToken({ user: user.id, session }),
});

/** Some steps name no code: one for the user's own number was checked a moment ago. */
function requireProof(world: World, { utel }: User) {
  const sent = world.codes.get(utel);
  if (!sent?.checked || sent.until < clock.now()) throw new Refusal(702505, '请先验证手机号');
}

function newUser(world: World, utel: string): User {
  const id = Math.max(...world.users.keys()) + 1;
  const user = {
    id,
    utel,
    username: `用户${utel.slice(-4)}`,
    meetingid: 20_000_000 + id,
    password: '',
    configuration: new Map<number, string>(),
  };
  world.users.set(id, user);
  return user;
}

/** The binding roads prove the phone number like a sign-in, and open an account where there is none. */
function byCode(world: World, actiontype: string, utel: string, code: string): User {
  requireCode(world, utel, code);
  const user = findUser(world, utel);
  if (actiontype === 'register' && user)
    throw new Refusal(ResultCode.phoneIsTaken, '您的手机号已注册，请您登录');
  if (actiontype === 'login' && !user) throw new Refusal(702503, '该手机号尚未注册');
  return user ?? newUser(world, utel);
}

/** What people may change in their own record. */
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

function endSignIn(site: Site, session: string) {
  site.world.signedOut.add(session);
  leaveAll(site, session);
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
    ({ site, input: { name, actiontype, pwd, randomcode } }) => {
      const { world } = site;
      if (randomcode !== undefined)
        return { data: [signIn(site, byCode(world, actiontype, name, randomcode))] };
      const user = findUser(world, name);
      if (!user?.password || user.password !== pwd) throw new Refusal(702501, '账号或密码错误');
      return { data: [userRecord(site, user)] }; // the token comes with the SMS code
    },
    { open: true },
  ),

  route(
    'POST /sso/v1/randomcodes',
    {
      utel: phone,
      checkvalidate: v.optional(v.boolean(), true),
      validate: optionalText,
      sendtype: optionalText,
    },
    ({ site: { world, log }, input: { utel, checkvalidate, validate } }) => {
      if (checkvalidate && !validate) throw new Refusal(702504, '请先完成安全验证');
      const code = String(randomInt(10_000)).padStart(4, '0');
      const { wrongTries = [] } = world.codes.get(utel) ?? {};
      world.codes.set(utel, { code, until: clock.now() + codeLife, wrongTries });
      log(`短信验证码 ${utel}: ${code}`);
    },
    { open: true },
  ),

  route('GET /sso/v1/auth/randomcodes', { filter }, ({ site: { world }, input: { filter } }) => {
    const utel = String(filter.utel ?? '');
    if (!codeMatches(world, utel, String(filter.code ?? ''))) return { data: [] };
    world.codes.get(utel)!.checked = true;
    return { data: [{ utel }] };
  }),

  route(
    'PUT /sso/v1/auth/users/updateutel',
    { randomcode: text, utel: phone },
    ({ site: { world }, user, input: { randomcode, utel } }) => {
      requireProof(world, user);
      requireCode(world, utel, randomcode);
      if (findUser(world, utel)) throw new Refusal(ResultCode.phoneIsTaken, '该手机号已被使用');
      user.utel = utel;
    },
  ),

  route(
    'PUT /sso/v1/auth/users/updatepassword',
    { randomcode: text, password: passwordDigest },
    ({ site: { world }, user, input: { randomcode, password } }) => {
      requireCode(world, user.utel, randomcode);
      user.password = password;
      user.passmodifyat = toWire(new Date(clock.now()));
    },
  ),

  route('PUT /sso/v1/auth/users/status/:id', { status: v.literal('D') }, ({ site, user, params, claims }) => {
    if (params.id !== String(user.id)) throw new Refusal(700403, '无权操作');
    requireProof(site.world, user);
    user.closed = true;
    for (const session of [claims.session, ...sessionsOf(site, user)]) endSignIn(site, session);
  }),

  route('PUT /sso/v1/auth/users/logout', {}, ({ site, claims }) => endSignIn(site, claims.session)),

  route(
    'PUT /sso/v1/auth/users',
    { username: v.optional(name), ...profile },
    ({ site, user, claims, input }) => {
      Object.assign(user, input);
      return { data: [signIn(site, user, claims.session)] };
    },
  ),

  route(
    'PUT /sso/v1/auth/token/refresh',
    { token: text },
    ({ site, input }) => {
      const { user, claims } = bearerOf(site, input.token);
      const { token } = signIn(site, user, claims.session);
      return { data: [{ token, activitytimeout: lasts(site.otherwise) }] };
    },
    { open: true },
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
