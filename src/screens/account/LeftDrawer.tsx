import { ChevronRight, CircleUser, Settings, Video } from 'lucide';
import { useState } from 'preact/hooks';
import { httpGetAccInfo } from '../../api/account';
import { Attempts, unlessAborted } from '../../core/abortSignals';
import { navigation } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { userDefault } from '../../core/UserDefault';
import { whileBusy } from '../../ui/overlays/busy';
import { Icon } from '../../ui/small/Icon';
import styles from './LeftDrawer.module.css';
import { OwnAvatar } from './OwnAvatar';
import { quitClick } from './quitClick';

/** The drawer with the user's profile, account, settings and 退出登录. */
export function LeftDrawer({ leftDrawClose }: { leftDrawClose: () => void }) {
  const [attempts] = useState(() => new Attempts());
  const gotoAccInfoClick = async () => {
    const loading = unlessAborted(attempts.next(), httpGetAccInfo());
    const account = await whileBusy(loading, undefined, () => attempts.end());
    // the user may have opened another page meanwhile
    if (account?.ok && navigation.current.value === '/bottomTabbar')
      navigation.open('/AccountDetail', account.value);
  };
  const rows = [
    { title: '账户', icon: CircleUser, open: gotoAccInfoClick },
    { title: '会议设置', icon: Video, open: () => navigation.open('/CreateMeetingSet') },
    { title: '系统设置', icon: Settings, open: () => navigation.open('/SystemSet') },
  ];
  return (
    <div class={styles.drawer}>
      <div data-uncropped>
        <button type="button" class={styles.header} onClick={() => navigation.open('/SetSelfInfo')}>
          <OwnAvatar size={60} />
          <span class={styles.name}>
            {userDefault.userName.value}
            <small>{userDefault.userTel.value}</small>
          </span>
          <Icon icon={ChevronRight} />
        </button>
      </div>
      {rows.map(({ title, icon, open }) => (
        <div key={title} class={styles.band} data-uncropped>
          <button
            type="button"
            class={styles.row}
            onClick={() => {
              // on a TV it stays open, so that the focus can return to this row
              if (!isTv.value) leftDrawClose();
              open();
            }}
          >
            <Icon icon={icon} size={24} />
            <span>{title}</span>
            <Icon icon={ChevronRight} />
          </button>
        </div>
      ))}
      <div class={styles.band} data-uncropped>
        <button type="button" class={styles.quit} onClick={quitClick}>
          退出登录
        </button>
      </div>
    </div>
  );
}
