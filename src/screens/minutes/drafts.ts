import { session } from '../../core/session';
import type { Minutes } from './minutes';

/** Returns the current text, because a pasted image may still be converted after the editor was closed. */
type Draft = () => Minutes;

const drafts = new WeakMap<AbortSignal, Map<string, Draft>>();

/**
 * Minutes that the user has written but not published, because another device had published newer ones. The keys are the
 * `seqid`s of the meetings. The drafts are lost when the user signs out.
 */
export function draftsOfSession(): Map<string, Draft> {
  const known = drafts.get(session.signal) ?? new Map();
  drafts.set(session.signal, known);
  return known;
}
