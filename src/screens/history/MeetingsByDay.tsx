import { useCallback, useMemo } from 'preact/hooks';
import { SectionList } from '../../ui/lists/SectionList';
import { HistoryCell } from './HistoryCell';
import { byDay, keyOfPast, type PastMeeting } from './pastMeetings';

interface Props {
  meetings: readonly PastMeeting[];
  /** The search text, which is highlighted in the names of the meetings. */
  searched?: string;
}

export function MeetingsByDay({ meetings, searched = '' }: Props) {
  const days = useMemo(() => byDay(meetings), [meetings]);
  const row = useCallback(
    (meeting: PastMeeting) => <HistoryCell meeting={meeting} searched={searched} />,
    [searched],
  );
  return <SectionList sections={days} keyOf={keyOfPast} rowHeight={60} row={row} />;
}
