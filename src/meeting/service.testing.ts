import { vi } from 'vitest';
import type { MemberDataModel } from '../api/records/member';

/** The body of a successful response. */
export const success = (...data: object[]) => ({ result: 0, data });
/** The response with a room's members. */
export const memberList = (...memlist: MemberDataModel[]) => success({ mem_seq: 1, memlist });
export const SELF = { memid: 'self', mem_type: 1 };

/** The input of a request: its query parameters and the fields of its body. */
export type Input = Record<string, unknown>;
/** The body of a response, or a function that returns it or a promise. `undefined` stands for a network error. */
type Response = object | ((input: Input) => object | undefined);

/** Sets the service's responses by the last part of the path. All other requests fail. */
export function respond(responses: Record<string, Response>) {
  vi.stubGlobal(
    'fetch',
    async (url: string, { body = '{}', signal }: { body?: string; signal?: AbortSignal } = {}) => {
      const { pathname, searchParams } = new URL(url);
      const found = responses[Object.keys(responses).find((end) => pathname.endsWith(end)) ?? ''];
      const input = () => ({ ...Object.fromEntries(searchParams), ...JSON.parse(body) });
      const aborted = new Promise<undefined>((done) =>
        signal?.addEventListener('abort', () => done(undefined)),
      );
      const response = await Promise.race([typeof found === 'function' ? found(input()) : found, aborted]);
      return { status: response ? 200 : 503, text: async () => JSON.stringify(response) };
    },
  );
}
