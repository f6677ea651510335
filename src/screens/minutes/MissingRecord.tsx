import { useEffect } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { showNotice } from '../../ui/overlays/notice';

/** Closes a page that the host app has opened without the meeting's record. */
export function MissingRecord({ page }: { page: Pick<Page, 'close'> }) {
  useEffect(() => {
    void showNotice('缺少会议信息，无法打开会议纪要', 'fail');
    page.close();
  }, []);
  return null;
}
