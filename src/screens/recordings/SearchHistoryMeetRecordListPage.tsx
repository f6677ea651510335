import { useState } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { SearchPage } from '../history/SearchPage';
import { SearchViewModel } from '../history/SearchViewModel';
import { Recordings } from './Recordings';
import { recordingsBy } from './recordedMeetings';

const TABS = { 会议主题: 'theme', 主持人: 'createuname' } as const;

/** Searches recorded meetings by theme or host. */
export default function SearchHistoryMeetRecordListPage({
  page,
}: {
  page: Page<'/SearchHistoryMeetRecordList'>;
}) {
  const [search] = useState(
    () =>
      new SearchViewModel(
        page.args,
        Object.values(TABS).map((term) => (searched) => recordingsBy(term, searched)),
      ),
  );
  return (
    <SearchPage search={search} placeholder="主题、主持人" tabs={Object.keys(TABS)}>
      <Recordings recordings={search.list.rows.value} searched={search.searched.value} />
    </SearchPage>
  );
}
