import { ClipboardCopy, ContactRound, Phone } from 'lucide';
import type { Page } from '../../../core/navigation';
import type { InviteAction } from '../../../host/protocol';
import { hasContacts } from '../../../platform/contacts';
import { OneMoreWidget, type Tile } from '../../../ui/pages/OneMoreWidget';
import { Sheet } from '../../../ui/pages/Sheet';

const TILES: Tile<InviteAction>[] = [
  { title: '电话邀请', icon: Phone, action: 'phoneInvite' },
  { title: '通讯录邀请', icon: ContactRound, action: 'contactInvite' },
  { title: '复制信息邀请', icon: ClipboardCopy, action: 'copyInvite' },
];

/** Offers the ways to invite others. The host app opens it in its own meetings, too. */
export default function MeetingInviteAlertPage({ page }: { page: Page<'/MeetinginviteAlert'> }) {
  return (
    <Sheet page={page} title="邀请" subTitle="有关本场会议的邀请操作">
      <OneMoreWidget
        tiles={TILES.filter(({ action }) => action !== 'contactInvite' || hasContacts())}
        onPressed={page.close.bind(page)}
      />
    </Sheet>
  );
}
