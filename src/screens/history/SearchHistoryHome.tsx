import { useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { MeetingsByDay } from './MeetingsByDay';
import { pastMeetings } from './pastMeetings';
import { SearchPage } from './SearchPage';
import { SearchViewModel } from './SearchViewModel';

const TABS = { 会议主题: 'theme', 主持人: 'createuname', 会议号: 'confid' } as const;

/** Searches past meetings by theme, host or number. */
export default function SearchHistoryHome({ page }: { page: Page<'/SearchHistoryHome'> }) {
  const [search] = useState(
    () =>
      new SearchViewModel(
        page.args,
        Object.values(TABS).map((term) => (searched) => pastMeetings(() => ({ [term]: searched() }))),
      ),
  );
  return (
    <SearchPage search={search} placeholder="主题、会议号、主持人等" tabs={Object.keys(TABS)}>
      <MeetingsByDay meetings={search.list.rows.value} searched={search.searched.value} />
    </SearchPage>
  );
}
