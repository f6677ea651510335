import { vi } from 'vitest';
import type { MemberDataModel } from '../api/records/member';

export const data = (...rows: object[]) => ({ result: 0, data: rows });
export const people = (...memlist: MemberDataModel[]) => data({ mem_seq: 1, memlist });
export const SELF = { memid: 'self', mem_type: 1 };

/** One reply for all requests, or what follows from the query and body of each; nothing when nobody answers. */
type Reply = object | ((asked: Record<string, unknown>) => object | undefined);

/** What the service answers from now on, by the end of the path; to anything else nobody answers. */
export function answer(answers: Record<string, Reply>) {
  vi.stubGlobal('fetch', async (address: string, { body = '{}' }: { body?: string } = {}) => {
    const { pathname: path, searchParams } = new URL(address);
    const found = answers[Object.keys(answers).find((end) => path.endsWith(end)) ?? ''];
    const reply =
      typeof found === 'function'
        ? found({ ...Object.fromEntries(searchParams), ...JSON.parse(body) })
        : found;
    return { status: reply ? 200 : 503, text: async () => JSON.stringify(reply) };
  });
}
