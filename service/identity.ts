import { clock } from '../src/core/clock';
import type { MeetingServer } from './MeetingServer';
import { NotSignedIn, Refusal } from './Refusal';
import { findPlace } from './rooms';
import type { User } from './Store';
import { type Claims, readToken, signedInAt, signInSeconds } from './tokens';

export interface Identity {
  claims: Claims;
  user: User;
}

const SIGN_IN_EXPIRED = new Refusal(711100, '登录已过期，请重新登录');

/** Returns the sender of a request to renew a token. The token may be due for renewal, but not expired. */
export function authenticateRenewal({ store, variants }: MeetingServer, token = ''): Identity {
  const claims = readToken(token);
  const user = claims && store.users.get(claims.user);
  if (!user) throw new NotSignedIn();
  if (claims.until * 1000 < clock.now()) throw SIGN_IN_EXPIRED;
  if (user.closed) throw new Refusal(711300, '账号已注销');
  if (store.signedOut.has(claims.session)) throw new Refusal(711200, '您已退出登录，请重新登录');
  if (variants.has('shortMemberToken') && claims.memid && !findPlace(store, claims.memid))
    throw new NotSignedIn();
  return { claims, user };
}

/** Returns the sender of a request. Throws if the token is invalid or expired, or if the user has signed out. */
export function authenticate(server: MeetingServer, token = ''): Identity {
  const { claims, user } = authenticateRenewal(server, token);
  const { variants } = server;
  const isOver = (signedInAt(claims) + signInSeconds(variants)) * 1000 < clock.now();
  if (isOver && !claims.memid && variants.has('shortSignIn')) throw SIGN_IN_EXPIRED;
  return { claims, user };
}
