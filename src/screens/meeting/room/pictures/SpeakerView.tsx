import { userDefault } from '../../../../core/UserDefault';
import { Draggable } from '../../../../ui/moving/Draggable';
import type { InRoomController } from '../InRoomController';
import { RtcActiveVideoView } from './RtcActiveVideoView';
import { RtcVideoView } from './RtcVideoView';
import styles from './SpeakerView.module.css';

/** The active speaker, and the user's own camera in a corner. */
export function SpeakerView({ controller }: { controller: InRoomController }) {
  const { meeting, toolBarsShown, smallViewPosition } = controller;
  const showsOwn = !toolBarsShown.value && userDefault.videoPreview.value;
  return (
    <div class={styles.view}>
      <RtcActiveVideoView meeting={meeting} />
      {showsOwn && (
        <Draggable position={smallViewPosition} toCorners>
          <div class={styles.own}>
            <RtcVideoView meeting={meeting} member={meeting.selfMember} />
          </div>
        </Draggable>
      )}
    </div>
  );
}
