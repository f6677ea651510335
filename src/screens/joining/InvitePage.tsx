import type { CreateMeetModel } from '../../api/records/meeting';
import { beginningOf } from '../../core/beginningOf';
import { groupedMeetingNumber } from '../../core/meetingNumber';
import barrier from '../../ui/above/barrier.module.css';
import { openLayer } from '../../ui/above/Layers';
import { Scope } from '../../ui/focus/Scope';
import { MyOutlinedButton, MyTextButton } from '../../ui/small/buttons';
import { MVAvatar } from '../../ui/small/MVAvatar';
import styles from './InvitePage.module.css';

/** The card of an invitation, above whatever page is open. Answers true to join. */
export const showInvitePage = ({ theme = '', confid }: CreateMeetModel, life: AbortSignal) =>
  openLayer<boolean>(
    (close) => (
      <Scope
        class={barrier.barrier}
        role="dialog"
        aria-modal
        aria-label="会议邀请"
        onClick={(event) => event.target === event.currentTarget && close()}
      >
        <div class={styles.card}>
          <MVAvatar name={beginningOf(theme.trim(), 1)} size={64} />
          <h2 class={styles.theme}>{theme}</h2>
          <p>会议号码 {groupedMeetingNumber(confid)}</p>
          <MyTextButton class={styles.join} data-autofocus data-harm onClick={() => close(true)}>
            加入会议
          </MyTextButton>
          <MyOutlinedButton onClick={() => close()}>取消</MyOutlinedButton>
        </div>
      </Scope>
    ),
    life,
  );
