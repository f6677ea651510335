import { session } from '../../core/session';
import type { Minutes } from './minutes';

interface Draft extends Minutes {
  /** The minutes that it began from: others may have published since. */
  summary: string;
}

const drafts = new WeakMap<AbortSignal, Map<string, Draft>>();

/** What was written under this sign-in and neither published nor given up, by meeting. */
export function draftsOfSession(): Map<string, Draft> {
  const known = drafts.get(session.signal) ?? new Map();
  drafts.set(session.signal, known);
  return known;
}
