import { clock } from '../src/core/clock';
import { NotSignedIn, Refusal } from './Refusal';
import { whereIs } from './rooms';
import type { Site } from './Site';
import { type Claims, readToken } from './tokens';
import type { User } from './World';

export interface Identity {
  claims: Claims;
  user: User;
}

/** Who asks: the bearer of a valid token whose sign-in was not ended. */
export function identify({ world, otherwise }: Site, token = ''): Identity {
  const claims = readToken(token);
  const user = claims && world.users.get(claims.user);
  if (!user) throw new NotSignedIn();
  if (claims.until * 1000 < clock.now()) throw new Refusal(711100, '登录已过期，请重新登录');
  if (user.closed) throw new Refusal(711300, '账号已注销');
  if (world.signedOut.has(claims.session)) throw new Refusal(711200, '您已退出登录，请重新登录');
  if (otherwise.has('endedToken') && claims.memid && !whereIs(world, claims.memid)) throw new NotSignedIn();
  return { claims, user };
}
