import { History } from 'lucide';
import { useEffect, useState } from 'preact/hooks';
import { EventBus } from '../../core/EventBus';
import { isTv } from '../../core/screen';
import { EmptyView } from '../../ui/lists/EmptyView';
import { Paged } from '../../ui/lists/Paged';
import { PullToRefresh } from '../../ui/lists/PullToRefresh';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MeetingsByDay } from './MeetingsByDay';
import { pastMeetings } from './pastMeetings';
import { SearchButton } from './SearchButton';

/** The list of the user's past meetings. */
export default function HistoryHome() {
  const [meetings] = useState(() => pastMeetings());
  useEffect(() => {
    void meetings.reload();
    // The user may return on another day, or after a meeting on another device. A list that they have scrolled stays as it
    // is, because all its pages would have to be loaded again.
    return EventBus.on('resumed', () => void (meetings.page.value < 2 && meetings.refresh()));
  }, [meetings]);
  const end = meetings.page.value === 1 ? 'Tarsel云会议为您保存30天内的会议历史' : '已加载全部数据';
  return (
    <TitledPage
      title="历史会议"
      right={<SearchButton placeholder="主题、会议号、主持人等" route="/SearchHistoryHome" />}
    >
      <PullToRefresh onRefresh={meetings.reload}>
        <Paged
          list={meetings}
          empty={<EmptyView icon={History} text="暂无会议历史" />}
          more="正在加载中..."
          end={isTv.value ? '' : end}
        >
          <MeetingsByDay meetings={meetings.rows.value} />
        </Paged>
      </PullToRefresh>
    </TitledPage>
  );
}
