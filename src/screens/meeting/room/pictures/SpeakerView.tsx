import { userDefault } from '../../../../core/UserDefault';
import { Movable } from '../../../../ui/moving/Movable';
import type { InRoomController } from '../InRoomController';
import { RtcActiveVideoView } from './RtcActiveVideoView';
import { RtcVideoView } from './RtcVideoView';
import styles from './SpeakerView.module.css';

/** Whoever speaks, and in a corner the person at this device. */
export function SpeakerView({ room }: { room: InRoomController }) {
  const { meeting, toolBarsShown, smallViewPosition } = room;
  const showsOwn = !toolBarsShown.value && userDefault.videoPreview.value;
  return (
    <div class={styles.view}>
      <RtcActiveVideoView meeting={meeting} />
      {showsOwn && (
        <Movable place={smallViewPosition} toCorners>
          <div class={styles.own}>
            <RtcVideoView meeting={meeting} member={meeting.selfMember} />
          </div>
        </Movable>
      )}
    </div>
  );
}
