import { Ellipsis, Mic, MicOff, ScreenShare, ScreenShareOff, Users, Video, VideoOff } from 'lucide';
import type { Meeting } from '../../../../meeting/Meeting';
import { MyOnlyIconButton } from '../../../../ui/small/buttons';
import { gotoMember } from '../../members/gotoMembers';
import { gotoShare } from '../../share/gotoShare';
import { gotoMore } from '../../sheets/gotoMore';
import type { InRoomController } from '../InRoomController';
import styles from './MeetingBottomToolBar.module.css';

interface Props {
  controller: InRoomController;
}

function Count({ members }: Pick<Meeting, 'members'>) {
  const count = members.memberList.value.length;
  return <span class={styles.count}>{count > 99 ? '99+' : count}</span>;
}

export function MeetingBottomToolBar({ controller }: Props) {
  const { own, share, members, groups } = controller.meeting;
  const [mic, camera] = [own.isOpenMic.value, own.isOpenCamera.value];
  const isSharing = share.shareState.value.startsWith('local');
  /** Whether a device is on or about to be. Until it is on, its button pulsates, and a press cancels the request. */
  const wanted = {
    mic: own.isMicWanted.value,
    camera: own.isCameraWanted.value,
    share: share.isWanted.value,
  };
  const { groupState } = groups;
  const highlightsMore =
    groupState.value === 'groupOut' || (groupState.value === 'groupIn' && controller.selfIsHost.value);
  return (
    <nav class={styles.bar} aria-label="会议控制">
      <MyOnlyIconButton
        icon={mic ? Mic : MicOff}
        label="麦克风"
        class={mic ? undefined : styles.off}
        aria-pressed={mic}
        aria-busy={wanted.mic && !mic}
        data-switch={wanted.mic}
        onClick={controller.pressMic}
      />
      <MyOnlyIconButton
        icon={camera ? Video : VideoOff}
        label="摄像头"
        class={camera ? undefined : styles.off}
        aria-pressed={camera}
        aria-busy={wanted.camera && !camera}
        data-switch={wanted.camera}
        onClick={controller.pressCamera}
      />
      <MyOnlyIconButton
        icon={isSharing ? ScreenShareOff : ScreenShare}
        label="共享"
        class={isSharing ? styles.sharing : undefined}
        aria-pressed={isSharing}
        aria-busy={wanted.share && !isSharing}
        onClick={controller.press(() => gotoShare(controller))}
      />
      <span class={styles.members}>
        <MyOnlyIconButton
          icon={Users}
          label="参会人"
          onClick={controller.press(() => gotoMember(controller))}
        />
        <Count members={members} />
      </span>
      <MyOnlyIconButton
        icon={Ellipsis}
        label="更多"
        class={highlightsMore ? styles.calling : undefined}
        onClick={controller.press(() => gotoMore(controller))}
      />
    </nav>
  );
}
