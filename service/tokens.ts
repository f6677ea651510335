import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { clock } from '../src/core/clock';
import type { Variants } from './variants';

/** The content of a token. */
export interface Claims {
  user: number;
  /** The id of the session, which lasts until the user signs out. A renewed token keeps it. */
  session: string;
  /** When the token expires, in seconds since 1970. */
  until: number;
  /** The member to whom the token belongs, if it was issued for a meeting. */
  memid?: string;
}

const DAY_SECONDS = 24 * 3600;
/** Clients renew their token after this time. */
const RENEWAL_SECONDS = 7 * DAY_SECONDS;
/** A token that wasn't renewed is still accepted for this additional time. */
const GRACE_SECONDS = 30 * DAY_SECONDS;

/** Returns after how many seconds clients have to renew a sign-in. */
export const signInSeconds = (variants: Variants) => (variants.has('shortSignIn') ? 120 : RENEWAL_SECONDS);
/** Returns the time of the sign-in, in seconds since 1970. */
export const signedInAt = ({ until }: Claims) => until - RENEWAL_SECONDS - GRACE_SECONDS;

let secret: string | undefined;

/** Returns the key that signs tokens. It is stored in a file, so that users stay signed in after a restart. */
function signingKey() {
  if (secret) return secret;
  const folder = fileURLToPath(new URL('../node_modules/.cache', import.meta.url));
  const file = `${folder}/meeting-service.key`;
  mkdirSync(folder, { recursive: true });
  const temporaryFile = `${file}.${process.pid}`;
  try {
    writeFileSync(temporaryFile, randomBytes(32).toString('hex'), { mode: 0o600 });
    linkSync(temporaryFile, file); // fails if another process has just created the key
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  } finally {
    rmSync(temporaryFile, { force: true });
  }
  secret = readFileSync(file, 'utf8');
  return secret;
}

const sign = (text: string) => createHmac('sha256', signingKey()).update(text).digest();

export function signToken(claims: Omit<Claims, 'until'>): string {
  const until = Math.floor(clock.now() / 1000) + RENEWAL_SECONDS + GRACE_SECONDS;
  const text = Buffer.from(JSON.stringify({ ...claims, until })).toString('base64url');
  return `${text}.${sign(text).toString('base64url')}`;
}

export function readToken(token: string): Claims | undefined {
  const [text = '', signature = ''] = token.split('.');
  const expected = sign(text);
  const given = Buffer.from(signature, 'base64url');
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;
  return JSON.parse(Buffer.from(text, 'base64url').toString());
}
