import type { Page } from '../../core/navigation';
import { BaseScaffold } from '../../ui/BaseScaffold';
import { HomeNavigation } from './HomeNavigation';

interface Props {
  page: Page<'/bottomTabbar'>;
  showDrawer: () => void;
}

export const MeetingHome = ({ showDrawer }: Props) => (
  <BaseScaffold>
    <HomeNavigation showDrawer={showDrawer} />
  </BaseScaffold>
);
