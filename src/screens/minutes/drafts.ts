import { session } from '../../core/session';
import type { OverwriteCheck } from '../OverwriteCheck';
import type { Minutes } from './minutes';

interface Draft {
  /** The minutes that it began from: others may have published since. */
  summary: string;
  replacing: OverwriteCheck;
  /** As they are now: a picture may still be on its way into them. */
  read(): Minutes;
}

const drafts = new WeakMap<AbortSignal, Map<string, Draft>>();

/** What was written under this sign-in and neither published nor given up, by meeting. */
export function draftsOfSession(): Map<string, Draft> {
  const known = drafts.get(session.signal) ?? new Map();
  drafts.set(session.signal, known);
  return known;
}
