import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';

interface Props {
  page: Page<'/bottomTabbar'>;
  leftDrawClose: () => void;
}

export const LeftDrawer = ({ leftDrawClose }: Props) => (
  <button type="button" onClick={leftDrawClose}>
    {userDefault.userName.value}
  </button>
);
