import { Building2, Crown, Presentation, Smartphone } from 'lucide';
import { DeviceType } from '../../../api/records/member';
import type { Member } from '../../../meeting/Member';
import { Icon, type IconNode } from '../../../ui/small/Icon';
import { MVAvatar } from '../../../ui/small/MVAvatar';
import styles from './MemberAvatar.module.css';

/** Phones and room systems have an icon instead of initials. */
const DEVICES: Record<number, IconNode> = {
  [DeviceType.phoneWithVideo]: Smartphone,
  [DeviceType.sip]: Building2,
  [DeviceType.h323]: Building2,
};

interface Size {
  /** In `dw`. */
  size?: number;
}

export const DeviceAvatar = ({ icon, size = 44 }: Size & { icon: IconNode }) => (
  <span
    class={styles.device}
    style={{ width: `calc(${size} * var(--dw))`, height: `calc(${size} * var(--dw))` }}
  >
    <Icon icon={icon} size={size / 2} />
  </span>
);

/** A member's initials, or the icon of their device. */
export function MemberAvatar({ member, size = 44 }: Size & { member: Member }) {
  const device = DEVICES[member.mem_device_type];
  return device ? (
    <DeviceAvatar icon={device} size={size} />
  ) : (
    <MVAvatar name={member.username} size={size} />
  );
}

/** A `MemberAvatar` with a badge for the host and co-hosts. */
export const LeaderAvatar = ({ member }: { member: Member }) => (
  <span class={styles.leader}>
    <MemberAvatar member={member} />
    {member.isLeading && (
      <span class={`${styles.badge} ${member.isHost ? styles.host : ''}`}>
        <Icon icon={member.isHost ? Crown : Presentation} size={11} />
      </span>
    )}
  </span>
);
