import { isObject } from '../../../api/records/record';

/**
 * Returns the members who need a message about a change on the shared board: the authors of the changed drawings. New
 * drawings need none, because everyone sees them in the share.
 */
export function authorsOf(text: string, own: string): string[] {
  const { operation, memid, memidList } = read(text);
  const isOther = (one: unknown): one is string => typeof one === 'string' && one !== own;
  if (operation === undefined || operation === 'added') return [];
  if (isOther(memid)) return [memid];
  return operation === 'clear' && Array.isArray(memidList) ? memidList.filter(isOther) : [];
}

/** Returns the viewer who has opened their board, or `undefined` if the message says something else. */
export function openedBy(text: string): string | undefined {
  const { operation, memid } = read(text);
  return operation === 'opened' ? String(memid) : undefined;
}

function read(text: string) {
  try {
    const message: unknown = JSON.parse(text);
    return isObject(message) ? message : {};
  } catch {
    return {};
  }
}
