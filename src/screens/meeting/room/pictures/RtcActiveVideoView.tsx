import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clock } from '../../../../core/clock';
import type { Meeting } from '../../../../meeting/Meeting';
import { MemberInfo } from './MemberInfo';
import { RtcVideoView } from './RtcVideoView';
import styles from './SpeakerView.module.css';

/** The next speaker is shown after this time even if their video hasn't started. */
const FIRST_FRAME_TIMEOUT_MS = 1000;

/** The video of the active speaker. The previous speaker stays visible until the next video has started. */
export function RtcActiveVideoView({ meeting }: { meeting: Meeting }) {
  const next = meeting.members.mainMember.value;
  const shown = useSignal(next);
  const show = () => {
    shown.value = next;
  };

  useEffect(() => clock.after(next.isCameraOpen ? FIRST_FRAME_TIMEOUT_MS : 0, show), [next]);

  const members = shown.value === next ? [next] : [next, shown.value];
  return (
    <>
      {members.map((member) => (
        <div key={member.memid} class={styles.speaker}>
          <RtcVideoView
            meeting={meeting}
            member={member}
            isBig
            onFirstFrame={member === next ? show : undefined}
          />
        </div>
      ))}
      <MemberInfo key={shown.value.memid} meeting={meeting} member={shown.value} isOverVideo />
    </>
  );
}
