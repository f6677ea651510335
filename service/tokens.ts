import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { clock } from '../src/core/clock';
import type { Variants } from './variants';

/** What a token says about its bearer. */
export interface Claims {
  user: number;
  /** One sign-in on one device; renewing a token keeps it. */
  session: string;
  /** The time of the sign-in, in seconds since 1970. */
  until: number;
  /** In the token of a meeting: the member that its bearer is. */
  memid?: string;
}

const day = 24 * 3600;
/** Clients are told to renew after a week, and only then do so: the token itself lives 30 days longer. */
const renewAfter = 7 * day;
const renewable = 30 * day;

/** The number of seconds after which clients renew a sign-in. */
export const signInSeconds = (variants: Variants) => (variants.has('endedSignIn') ? 120 : renewAfter);
/** The time of the sign-in, in seconds since 1970. */
export const signedInAt = ({ until }: Claims) => until - renewAfter - renewable;

let secret: string | undefined;

/** Kept between runs, so that a restart signs nobody out. */
function key() {
  if (secret) return secret;
  const folder = fileURLToPath(new URL('../node_modules/.cache', import.meta.url));
  const file = `${folder}/meeting-service.key`;
  mkdirSync(folder, { recursive: true });
  const fresh = `${file}.${process.pid}`;
  try {
    writeFileSync(fresh, randomBytes(32).toString('hex'), { mode: 0o600 });
    linkSync(fresh, file); // fails when another run was first, whose key then holds
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  } finally {
    rmSync(fresh, { force: true });
  }
  secret = readFileSync(file, 'utf8');
  return secret;
}

const seal = (text: string) => createHmac('sha256', key()).update(text).digest();

export function signToken(claims: Omit<Claims, 'until'>): string {
  const until = Math.floor(clock.now() / 1000) + renewAfter + renewable;
  const text = Buffer.from(JSON.stringify({ ...claims, until })).toString('base64url');
  return `${text}.${seal(text).toString('base64url')}`;
}

export function readToken(token: string): Claims | undefined {
  const [text = '', signature = ''] = token.split('.');
  const expected = seal(text);
  const given = Buffer.from(signature, 'base64url');
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;
  return JSON.parse(Buffer.from(text, 'base64url').toString());
}
