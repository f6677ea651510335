import { ignoreWhileBusy } from '../core/ignoreWhileBusy';
import type { Page } from '../core/navigation';
import { askBeforeUnload } from '../core/unload';
import { hasHostApp } from '../host/channels';
import { showAlert } from '../ui/overlays/alerts';

/**
 * Lets Back close the page of a form. If the user would lose changes, asks them first. In a plain browser, also asks
 * before the window is reloaded or closed. Returns a function that does the same as Back, for the 取消 button.
 */
export function confirmDiscard(
  page: Pick<Page, 'signal' | 'close' | 'onBack'>,
  hasChanges: () => boolean,
): () => void {
  const cancel = ignoreWhileBusy(async () => {
    // Enter presses the confirm button, so that one must not discard anything
    const question = { title: '放弃已编辑的内容？', confirm: '继续编辑', cancel: '放弃' };
    if (!hasChanges() || (await showAlert(question, page.signal)) === false) page.close();
  });
  page.onBack = () => {
    void cancel();
    return true;
  };
  if (!hasHostApp) askBeforeUnload(hasChanges, page.signal);
  return () => void cancel();
}
