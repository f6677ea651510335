import { Monitor, Presentation } from 'lucide';
import type { Page } from '../../../core/navigation';
import { meetingManager } from '../../../meeting/MVMeetingManager';
import { canCaptureScreen } from '../../../platform/web/capture';
import { OneMoreWidget } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';

const KINDS = [
  { title: '屏幕', icon: Monitor, action: 'shareScreen' },
  { title: '白板', icon: Presentation, action: 'shareWhiteboard' },
] as const;

/** Asks what to share. The host app opens it in its own meetings, too, and captures the screen itself then. */
export default function MeetingShareStartPage({ page }: { page: Page<'/MeetingShartStart'> }) {
  const hasScreen = canCaptureScreen() || !meetingManager.current.peek();
  const tiles = KINDS.filter(({ action }) => hasScreen || action !== 'shareScreen');
  return (
    <Sheet page={page} title="共享" subTitle="请选择共享方式">
      <OneMoreWidget tiles={tiles} onPressed={(type) => page.close({ type })} />
    </Sheet>
  );
}
