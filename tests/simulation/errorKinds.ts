import { sampleStore } from '../../service/sample';

const names = [...sampleStore().users.values()].map(({ username }) => username).join('|');
const userName = new RegExp(`(${names})二?\\d*`, 'g');

/** The error without user names and room ids, so that equal errors of different meetings can be counted together. */
export const errorKind = (error: string) => error.replace(userName, 'N').replace(/\b[0-9a-f]{4}\b/g, 'X');
