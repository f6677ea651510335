import { useSignal } from '@preact/signals';
import { useEffect, useState } from 'preact/hooks';
import type { MeetChatSetType } from '../../../api/records/meeting';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import type { Page } from '../../../core/navigation';
import { meetingManager } from '../../../meeting/MVMeetingManager';
import { showBusyIfSlow } from '../../../ui/overlays/busy';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { CHAT_SCOPES, LIVE_SCOPES } from './chatScopes';

/** Chooses to whom attendees may write. For a webinar, the host app saves the result. */
export default function MeetChatSetPage({ page }: { page: Page<'/MeetChatSet'> }) {
  const { isLive, chatScope } = page.args;
  const scope = useSignal(chatScope);
  const meeting = isLive ? undefined : meetingManager.current.value;
  const savedScope = meeting?.settings.value.chat_priviledge_type;
  // another host or co-host may change it, too
  useEffect(() => {
    if (savedScope !== undefined) scope.value = savedScope;
  }, [savedScope]);
  const [save] = useState(() =>
    ignoreWhileBusy(async (type: MeetChatSetType) => {
      const change = { chat_priviledge_type: type };
      const isSaved = !meeting || (await meeting.operations.updateMeetingSetting(change)).ok;
      if (isSaved) scope.value = type;
    }),
  );
  const scopes = isLive ? LIVE_SCOPES : CHAT_SCOPES;
  const current = scopes.find(({ type }) => type === scope.value) ?? scopes[0];
  const leave = () => {
    page.close(scope.value);
    return true;
  };
  page.onBack = leave;
  return (
    <TitledPage title="聊天范围" back={leave}>
      <RowSection
        title={isLive ? '选择网络研讨会中观众和游客的聊天范围' : '选择会议中参会人的聊天范围'}
        rows={scopes.map(({ type, title }) => ({
          title,
          checked: type === current?.type,
          onPressed: () => {
            if (type !== current?.type) void showBusyIfSlow(save(type));
          },
        }))}
        note={isLive ? undefined : current?.note}
      />
    </TitledPage>
  );
}
