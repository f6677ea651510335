import type { HttpErrorModel } from '../api/failures';
import type { Page } from '../core/navigation';
import type { Result } from '../core/result';
import { whileBusy } from '../ui/overlays/busy';
import { showNotice } from '../ui/overlays/notice';

type Failure = Pick<HttpErrorModel, 'msg'>;

export const showFailure = ({ msg }: Failure) => void showNotice(msg || '操作失败', 'fail');

/**
 * Returns a button's handler, which sends a request and shows the busy indicator. Pressing the button again meanwhile sends
 * nothing. If the page closes before the response, `onSuccess` isn't called.
 */
export function request<T, Args extends unknown[]>(
  { signal }: Pick<Page, 'signal'>,
  send: (...args: Args) => Promise<Result<T, Failure>>,
  onSuccess: (value: T, ...args: Args) => void,
) {
  let pending: Promise<Result<T, Failure>> | undefined;
  return async (...args: Args) => {
    if (pending) return void whileBusy(pending);
    pending = send(...args);
    const reply = await whileBusy(pending).finally(() => {
      pending = undefined;
    });
    if (signal.aborted) return;
    if (reply.ok) onSuccess(reply.value, ...args);
    else showFailure(reply.error);
  };
}
