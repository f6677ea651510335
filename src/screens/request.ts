import type { HttpErrorModel } from '../api/failures';
import type { Page } from '../core/navigation';
import type { Result } from '../core/result';
import { whileBusy } from '../ui/overlays/busy';
import { showNotice } from '../ui/overlays/notice';

type Failure = Pick<HttpErrorModel, 'msg'>;

export const showFailure = ({ msg }: Failure) => void showNotice(msg || '操作失败', 'fail');

/**
 * What a button asks of the service, under the busy indicator; pressed again meanwhile it shows that again and asks
 * nothing. Nothing follows when the page has closed meanwhile.
 */
export function request<T, Args extends unknown[]>(
  { signal }: Pick<Page, 'signal'>,
  ask: (...args: Args) => Promise<Result<T, Failure>>,
  goOn: (value: T, ...args: Args) => void,
) {
  let asked: Promise<Result<T, Failure>> | undefined;
  return async (...args: Args) => {
    if (asked) return void whileBusy(asked);
    asked = ask(...args);
    const reply = await whileBusy(asked).finally(() => {
      asked = undefined;
    });
    if (signal.aborted) return;
    if (reply.ok) goOn(reply.value, ...args);
    else showFailure(reply.error);
  };
}
