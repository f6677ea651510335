import { useSignal } from '@preact/signals';
import { Video } from 'lucide';
import { useEffect, useMemo, useState } from 'preact/hooks';
import { byTime, type Order } from '../../core/timeOrder';
import { EmptyView } from '../../ui/lists/EmptyView';
import { Paged } from '../../ui/lists/Paged';
import { PullToRefresh } from '../../ui/lists/PullToRefresh';
import { TitledPage } from '../../ui/pages/TitledPage';
import { SearchButton } from '../history/SearchButton';
import { SortButton } from '../history/SortButton';
import { Recordings } from './Recordings';
import { allRecordings } from './recordedMeetings';

/** The list of the user's recorded meetings. */
export default function HistoryMeetRecordListPage() {
  const [list] = useState(allRecordings);
  const order = useSignal<Order>('最新到最旧');
  useEffect(() => void list.reload(), [list]);
  const recordings = useMemo(
    () => byTime(list.rows.value, ({ start }) => start, order.value),
    [list.rows.value, order.value],
  );
  return (
    <TitledPage
      title="我的录制"
      right={
        <>
          <SearchButton placeholder="主题、主持人" route="/SearchHistoryMeetRecordList" />
          <SortButton order={order} />
        </>
      }
    >
      <PullToRefresh onRefresh={list.reload}>
        <Paged list={list} empty={<EmptyView icon={Video} text="暂无会议录制文件" />} end="">
          <Recordings recordings={recordings} />
        </Paged>
      </PullToRefresh>
    </TitledPage>
  );
}
