import type { HttpErrorModel } from '../api/failures';
import type { Outcome } from '../api/operation';
import type { Page } from '../core/navigation';
import { whileBusy } from '../ui/above/busy';
import { showNotice } from '../ui/above/notice';

export const showFailure = ({ msg }: HttpErrorModel) => void showNotice(msg || '操作失败', 'fail');

/**
 * What a button asks of the service, under the busy indicator; pressed again meanwhile it shows that again and asks
 * nothing. Nothing follows when the page has closed meanwhile.
 */
export function request<T, Args extends unknown[]>(
  { signal }: Pick<Page, 'signal'>,
  ask: (...args: Args) => Promise<Outcome<T>>,
  goOn: (value: T, ...args: Args) => void,
) {
  let asked: Promise<Outcome<T>> | undefined;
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
