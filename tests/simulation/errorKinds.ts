import { sampleStore } from '../../service/sample';

const names = [...sampleStore().users.values()].map(({ username }) => username).join('|');
const somebody = new RegExp(`(${names})二?\\d*`, 'g');

/** What went wrong, the same for whomever and whichever room it concerns. */
export const kindOf = (wrong: string) => wrong.replace(somebody, 'N').replace(/\b[0-9a-f]{4}\b/g, 'X');
