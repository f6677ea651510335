import type { CreateMeetModel } from '../../api/records/meeting';
import { formatMeetingNumber } from '../../core/meetingNumber';
import { truncate } from '../../core/truncate';
import { Scope } from '../../ui/focus/Scope';
import barrier from '../../ui/overlays/barrier.module.css';
import { openLayer } from '../../ui/overlays/Layers';
import { MyOutlinedButton, MyTextButton } from '../../ui/small/buttons';
import { MVAvatar } from '../../ui/small/MVAvatar';
import styles from './InvitePage.module.css';

/** Shows an invitation over the open page. Returns true if the user wants to join. */
export const showInvitePage = ({ theme = '', confid }: CreateMeetModel, abortSignal: AbortSignal) =>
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
          <MVAvatar name={truncate(theme.trim(), 1)} size={64} />
          <h2 class={styles.theme}>{theme}</h2>
          <p>会议号码 {formatMeetingNumber(confid)}</p>
          <MyTextButton class={styles.join} data-autofocus data-harm onClick={() => close(true)}>
            加入会议
          </MyTextButton>
          <MyOutlinedButton onClick={() => close()}>取消</MyOutlinedButton>
        </div>
      </Scope>
    ),
    abortSignal,
  );
