import { ignoreWhileBusy } from '../core/ignoreWhileBusy';
import type { Page } from '../core/navigation';
import { showAlert } from '../ui/overlays/alerts';

/**
 * Closes a form's page on Back and on its 取消 button, for which it returns the function. Asks first if the user would
 * lose changes.
 */
export function confirmDiscard(
  page: Pick<Page, 'signal' | 'close' | 'onBack'>,
  hasChanges: () => boolean,
): () => void {
  const cancel = ignoreWhileBusy(async () => {
    // Enter confirms, so that must not discard anything
    const question = { title: '放弃已编辑的内容？', confirm: '继续编辑', cancel: '放弃' };
    if (!hasChanges() || (await showAlert(question, page.signal)) === false) page.close();
  });
  page.onBack = () => {
    void cancel();
    return true;
  };
  return () => void cancel();
}
