import { vi } from 'vitest';
import type { MemberDataModel } from '../api/records/member';

export const data = (...rows: object[]) => ({ result: 0, data: rows });
export const people = (...memlist: MemberDataModel[]) => data({ mem_seq: 1, memlist });
export const SELF = { memid: 'self', mem_type: 1 };

/** What the service answers from now on, by the end of the path; to anything else nobody answers. */
export function answer(answers: Record<string, object>) {
  vi.stubGlobal('fetch', async (address: string) => {
    const path = new URL(address).pathname;
    const found = Object.keys(answers).find((end) => path.endsWith(end));
    return { status: found ? 200 : 503, text: async () => JSON.stringify(found && answers[found]) };
  });
}
