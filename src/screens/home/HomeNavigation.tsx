import { CirclePlus } from 'lucide';
import { userDefault } from '../../core/UserDefault';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { OwnAvatar } from '../account/OwnAvatar';
import styles from './HomeNavigation.module.css';

interface Props {
  showDrawer: () => void;
  showAddMenu: (button: Element) => void;
}

/** The top bar of the home page, with the user's name and a menu for joining and creating meetings. */
export const HomeNavigation = ({ showDrawer, showAddMenu }: Props) => (
  <div class={styles.bar}>
    <button type="button" class={styles.user} onClick={showDrawer}>
      <OwnAvatar size={30} />
      <span class={styles.name}>{userDefault.userName.value}</span>
    </button>
    <MyOnlyIconButton
      icon={CirclePlus}
      size={24}
      label="添加"
      onClick={({ currentTarget }) => showAddMenu(currentTarget)}
    />
  </div>
);
