import { ChevronRight, Ellipsis } from 'lucide';
import { useState } from 'preact/hooks';
import type { OrderModel } from '../../api/records/reservation';
import { formatToNormal5, getCurrentWeek } from '../../core/dates';
import { themeOrNumber } from '../../core/meetingNumber';
import type { Page } from '../../core/navigation';
import { Paged } from '../../ui/lists/Paged';
import { PullToRefresh } from '../../ui/lists/PullToRefresh';
import { SectionList } from '../../ui/lists/SectionList';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { HeaderTitle } from '../../ui/small/HeaderTitle';
import { Icon } from '../../ui/small/Icon';
import styles from './CycleMeetListPage.module.css';
import { CycleMeetListViewModel, headerTitle } from './CycleMeetListViewModel';
import { timesOf } from './times';

const createCell = (show: (order: OrderModel) => void) => (order: OrderModel) => {
  const times = timesOf(order);
  return (
    <button type="button" class={styles.row} onClick={() => show(order)}>
      <span class={styles.day}>{times && `${times.start.getDate()}日`}</span>
      <span class={styles.time}>
        {times ? getCurrentWeek(times.start) : '时间未知'}
        {times && (
          <small>
            {formatToNormal5(times.start)}-{formatToNormal5(times.end)}
          </small>
        )}
      </span>
      <Icon icon={ChevronRight} class={styles.arrow} />
    </button>
  );
};

/** Lists the meetings of a series by month. */
export default function CycleMeetListPage({ page }: { page: Page<'/CycleMeetList'> }) {
  const [model] = useState(() => new CycleMeetListViewModel(page));
  const [CycleMeetListCell] = useState(() => createCell(model.show));
  page.onBack = () => {
    page.close(model.series.value);
    return true;
  };
  return (
    <TitledPage
      title={themeOrNumber(model.series.value)}
      right={<MyOnlyIconButton icon={Ellipsis} label="更多" onClick={model.showMore} />}
    >
      <PullToRefresh onRefresh={model.meetings.reload}>
        <div class={styles.rule}>
          <HeaderTitle>{headerTitle(model.series.value)}</HeaderTitle>
        </div>
        <Paged list={model.meetings} empty={null}>
          <SectionList
            sections={model.months.value}
            keyOf={({ reserve_id = '' }) => reserve_id}
            rowHeight={60}
            row={CycleMeetListCell}
          />
        </Paged>
      </PullToRefresh>
    </TitledPage>
  );
}
