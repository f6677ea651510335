import { Building2, Smartphone } from 'lucide';
import { DeviceType } from '../../../../api/records/member';
import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { Icon, type IconNode } from '../../../../ui/small/Icon';
import { MVAvatar } from '../../../../ui/small/MVAvatar';
import styles from './MemberAudioView.module.css';
import { hasOpenMic, MemberInfo } from './MemberInfo';

/** Who takes part by phone or with a room system has no name to draw. */
const DEVICES: Record<number, IconNode> = {
  [DeviceType.phoneWithVideo]: Smartphone,
  [DeviceType.sip]: Building2,
  [DeviceType.h323]: Building2,
};
const SIZE = 60;

interface Props {
  meeting: Meeting;
  member: Member;
  isAlone: boolean;
}

/** A tile of the grid in which nobody is seen; open microphones have a frame, unless one is alone. */
export function MemberAudioView({ meeting, member, isAlone }: Props) {
  const isHeard = !isAlone && hasOpenMic(meeting, member);
  const device = DEVICES[member.mem_device_type];
  return (
    <li class={`${styles.tile} ${isHeard ? styles.heard : ''}`}>
      {device ? (
        <span class={styles.device}>
          <Icon icon={device} size={SIZE / 2} />
        </span>
      ) : (
        <MVAvatar name={member.username} size={SIZE} />
      )}
      <MemberInfo meeting={meeting} member={member} />
    </li>
  );
}
