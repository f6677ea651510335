import { userDefault } from '../../core/UserDefault';
import type { Minutes } from './minutes';

/** Returns the current text, because a pasted image may still be converted after the editor was closed. */
type Draft = () => Minutes;

const drafts = new Map<string, Map<string, Draft>>();

/**
 * Minutes that the user has written but not published, because another device had published newer ones, or the sign-in
 * has expired. The keys are the `seqid`s of the meetings. The drafts are lost when the application closes.
 */
export function draftsOfUser(): Map<string, Draft> {
  const userid = userDefault.userid.value ?? '';
  const known = drafts.get(userid) ?? new Map();
  drafts.set(userid, known);
  return known;
}
