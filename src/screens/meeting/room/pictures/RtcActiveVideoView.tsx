import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { clock } from '../../../../core/clock';
import type { Meeting } from '../../../../meeting/Meeting';
import { MemberInfo } from './MemberInfo';
import { RtcVideoView } from './RtcVideoView';
import styles from './SpeakerView.module.css';

/** Without a picture the next speaker comes all the same after this time. */
const FIRST_FRAME_TIMEOUT_MS = 1000;

/** Whoever speaks. Who spoke before stays until the next one can be seen. */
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
      <MemberInfo key={shown.value.memid} meeting={meeting} member={shown.value} isAbove />
    </>
  );
}
