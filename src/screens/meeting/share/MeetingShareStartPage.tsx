import { Monitor, Presentation } from 'lucide';
import type { Page } from '../../../core/navigation';
import { canCaptureScreen } from '../../../platform/web/capture';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';

const KINDS = [
  { title: '屏幕', icon: Monitor, action: 'shareScreen' },
  { title: '白板', icon: Presentation, action: 'shareWhiteboard' },
] as const;

/** Asks what to share. */
export default function MeetingShareStartPage({ page }: { page: Page<'/MeetingShartStart'> }) {
  const tiles = KINDS.filter(({ action }) => action !== 'shareScreen' || canCaptureScreen());
  return (
    <Sheet page={page} title="共享" subTitle="请选择共享方式">
      <OneMoreWidget tiles={tiles} onPressed={(type) => page.close({ type })} />
    </Sheet>
  );
}
