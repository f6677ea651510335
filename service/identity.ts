import { clock } from '../src/core/clock';
import { NotSignedIn, Refusal } from './Refusal';
import { whereIs } from './rooms';
import type { Site } from './Site';
import { type Claims, lasts, readToken, signedInAt } from './tokens';
import type { User } from './World';

export interface Identity {
  claims: Claims;
  user: User;
}

const OVER = new Refusal(711100, '登录已过期，请重新登录');

/** Identifies the sender of a renewal. The sign-in may have expired. */
export function bearerOf({ world, otherwise }: Site, token = ''): Identity {
  const claims = readToken(token);
  const user = claims && world.users.get(claims.user);
  if (!user) throw new NotSignedIn();
  if (claims.until * 1000 < clock.now()) throw OVER;
  if (user.closed) throw new Refusal(711300, '账号已注销');
  if (world.signedOut.has(claims.session)) throw new Refusal(711200, '您已退出登录，请重新登录');
  if (otherwise.has('endedToken') && claims.memid && !whereIs(world, claims.memid)) throw new NotSignedIn();
  return { claims, user };
}

/** Identifies the sender of a request by a valid token whose sign-in was not ended. */
export function identify(site: Site, token = ''): Identity {
  const { claims, user } = bearerOf(site, token);
  const { otherwise } = site;
  const isOver = (signedInAt(claims) + lasts(otherwise)) * 1000 < clock.now();
  if (isOver && !claims.memid && otherwise.has('endedSignIn')) throw OVER;
  return { claims, user };
}
