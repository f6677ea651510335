import { Bluetooth, ChevronDown, Ear, Headphones, Lock, LogOut, SwitchCamera, Undo2, Volume2 } from 'lucide';
import { formatMeetingNumber } from '../../../../core/meetingNumber';
import { isPhone } from '../../../../core/screen';
import { truncate } from '../../../../core/truncate';
import type { AudioDeviceType } from '../../../../media/MediaDevices';
import type { Meeting } from '../../../../meeting/Meeting';
import { MyOnlyIconButton } from '../../../../ui/small/buttons';
import { Icon, type IconNode } from '../../../../ui/small/Icon';
import { gotoEndMeet } from '../../sheets/gotoEndMeet';
import { gotoMeetingInfo } from '../../sheets/gotoMeetingInfo';
import type { InRoomController } from '../InRoomController';
import styles from './MeetingTopToolBar.module.css';

const OUTPUT_ICONS: Partial<Record<AudioDeviceType, IconNode>> = {
  bluetooth: Bluetooth,
  headset: Headphones,
  speaker: Volume2,
};

/** Returns the meeting's number, or the name of the group. */
function titleOf({ groups, meetingInfo, joinReply }: Meeting): string {
  const { confid, theme } = meetingInfo.value;
  if (groups.isMainMeeting.value) return formatMeetingNumber(joinReply.conf?.confid || confid) || '会议';
  const name = theme?.trim() || '讨论组';
  return name.length > 10 ? `${truncate(name, 5)}...` : name;
}

interface Props {
  controller: InRoomController;
}

/** Blinks while the meeting is recorded. Not a CSS animation, because that would draw 60 frames per second. */
const RecordingDot = ({ controller }: Props) => {
  const state = controller.meeting.recording.cloud.value;
  const isHidden = state === 'recording' && controller.isOddSecond.value;
  return <i class={styles.dot} data-recording={state} style={{ opacity: isHidden ? 0 : 1 }} />;
};

export function MeetingTopToolBar({ controller }: Props) {
  const { meeting } = controller;
  const { own, groups, roomClient } = meeting;
  const output = own.audioOutputType.value;
  const canSwitchCamera = own.isOpenCamera.value && roomClient.engine.devices.videoInputs.value.length > 1;
  return (
    <header class={styles.bar}>
      <div class={styles.side}>
        {isPhone.value && (
          <MyOnlyIconButton
            icon={OUTPUT_ICONS[output] ?? Ear}
            size={24}
            label="扬声器"
            aria-pressed={output === 'speaker'}
            onClick={controller.press(controller.switchSpeakerStatus)}
          />
        )}
        {canSwitchCamera && (
          <MyOnlyIconButton
            icon={SwitchCamera}
            size={24}
            label="切换摄像头"
            onClick={controller.press(controller.switchCamera)}
          />
        )}
      </div>
      <button
        type="button"
        class={styles.title}
        onClick={controller.press(() => gotoMeetingInfo(controller))}
      >
        <span class={styles.line}>
          {controller.showLockTag.value && <Icon icon={Lock} size={14} />}
          {titleOf(meeting)}
          <Icon icon={ChevronDown} size={16} />
        </span>
        <span class={styles.time}>
          <RecordingDot controller={controller} />
          {controller.timeText}
        </span>
      </button>
      <div class={`${styles.side} ${styles.right}`}>
        <MyOnlyIconButton
          icon={groups.isMainMeeting.value ? LogOut : Undo2}
          size={24}
          label="离开"
          onClick={controller.press(() => gotoEndMeet(controller))}
        />
      </div>
    </header>
  );
}
