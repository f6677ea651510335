import type { HttpErrorModel } from '../api/failures';
import type { Outcome } from '../api/operation';
import type { Page } from '../core/navigation';
import { once } from '../core/once';
import { whileBusy } from '../ui/above/busy';
import { showNotice } from '../ui/above/notice';

export const showFailure = ({ msg }: HttpErrorModel) => void showNotice(msg || '操作失败', 'fail');

/**
 * What a button asks of the service, under the busy indicator. Nothing follows when the page has closed
 * meanwhile.
 */
export const request = <T, Args extends unknown[]>(
  { signal }: Pick<Page, 'signal'>,
  ask: (...args: Args) => Promise<Outcome<T>>,
  goOn: (value: T, ...args: Args) => void,
) =>
  once(async (...args: Args) => {
    const reply = await whileBusy(ask(...args));
    if (signal.aborted) return;
    if (reply.ok) goOn(reply.value, ...args);
    else showFailure(reply.error);
  });
