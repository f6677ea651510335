import type { HttpErrorModel } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import type { Page } from '../../core/navigation';
import { whileBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';

/** Work that a button starts; pressed again meanwhile it does nothing. */
export function once(work: () => Promise<void>): () => Promise<void> {
  let working = false;
  return async () => {
    if (working) return;
    working = true;
    await work().finally(() => {
      working = false;
    });
  };
}

export const showFailure = ({ msg }: HttpErrorModel) => void showNotice(msg, 'fail');

/**
 * What a button asks of the service, under the busy indicator. Nothing follows when the page has closed
 * meanwhile.
 */
export const request = <T>(
  { signal }: Pick<Page, 'signal'>,
  ask: () => Promise<Outcome<T>>,
  goOn: (value: T) => void,
) =>
  once(async () => {
    const reply = await whileBusy(ask());
    if (signal.aborted) return;
    if (reply.ok) goOn(reply.value);
    else showFailure(reply.error);
  });
