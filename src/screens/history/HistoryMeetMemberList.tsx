import {
  ArrowDownUp,
  ChevronRight,
  Crown,
  Download,
  FileDown,
  type IconNode,
  MicVocal,
  UserCheck,
} from 'lucide';
import { useCallback, useState } from 'preact/hooks';
import { Role } from '../../api/records/member';
import { formatToNormal3, formatToTime1 } from '../../core/dates';
import type { Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { userDefault } from '../../core/UserDefault';
import { SectionList } from '../../ui/lists/SectionList';
import { showActionSheet } from '../../ui/overlays/actionSheet';
import { type PopMenuRow, showPopMenu } from '../../ui/overlays/popMenu';
import { TitledPage } from '../../ui/pages/TitledPage';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import { MVAvatar } from '../../ui/small/MVAvatar';
import { durationOf, notesOf, orders } from './attendance';
import styles from './HistoryMeetMemberList.module.css';
import { type AttendanceRow, HistoryMeetMemberListViewModel } from './HistoryMeetMemberListViewModel';
import { timeText } from './pastMeetings';
import { orderRows } from './SortButton';

const ROW_HEIGHT = 60;
const BADGES: { [role: number]: IconNode } = { [Role.host]: Crown, [Role.coHost]: MicVocal };

/** The row of a visit. The first row of a person expands and collapses the others. */
function AttendanceCell({ visit, visits, isOpen, toggle }: AttendanceRow & { toggle: () => void }) {
  const badge = BADGES[visit.role ?? 0];
  const isFirst = visit === visits[0];
  const canOpen = visits.length > 1;
  /** The height of the expanded rows, so that they are scrolled into view as well. */
  const expandedHeight = isOpen && isFirst ? (visits.length - 1) * ROW_HEIGHT : 0;
  const press = (button: Element) => {
    toggle();
    requestAnimationFrame(() => button.scrollIntoView({ block: 'nearest' }));
  };
  return (
    <button
      type="button"
      class={styles.cell}
      aria-expanded={canOpen ? isOpen : undefined}
      aria-disabled={!canOpen}
      style={{ scrollMarginBottom: `calc(${expandedHeight} * var(--dh) + var(--safe-bottom))` }}
      onClick={({ currentTarget }) => canOpen && press(currentTarget)}
    >
      {isFirst && (
        <>
          {canOpen && <Icon icon={ChevronRight} size={16} class={styles.arrow} />}
          <span class={styles.avatar}>
            <MVAvatar name={visit.username} size={44} />
            {badge && (
              <span class={styles.badge}>
                <Icon icon={badge} size={12} />
              </span>
            )}
          </span>
          <span class={styles.title}>
            <span>{visit.username}</span>
            {notesOf(visit, userDefault.userid.value)}
          </span>
        </>
      )}
      <span class={styles.times}>
        {timeText(visit.joinTime, formatToTime1)}-{timeText(visit.leftTime, formatToTime1)}
      </span>
      <span class={styles.duration}>{durationOf(visit)}</span>
    </button>
  );
}

/** Shows a pop-up menu. On a TV, shows an action sheet instead. */
const showMenu = (button: Element, title: string, rows: readonly PopMenuRow[], header?: string) =>
  void (isTv.value ? showActionSheet(title, rows) : showPopMenu(button, rows, { header }));

/** The attendees of a past meeting, with the times of their visits. */
export default function HistoryMeetMemberList({ page }: { page: Page<'/HistoryMeetMemberList'> }) {
  const [model] = useState(() => new HistoryMeetMemberListViewModel(page.args.userList));
  const sort = (button: Element) =>
    showMenu(button, '选择排序方式', orderRows(orders, model.order), '选择排序方式');
  const exportAs = (button: Element) =>
    showMenu(button, '选择操作', [
      { title: '导出', rightIcon: FileDown, run: () => void model.exportFile(true) },
      { title: '去重导出', rightIcon: UserCheck, run: () => void model.exportFile(false) },
    ]);
  const row = useCallback(
    (item: AttendanceRow) => <AttendanceCell {...item} toggle={() => model.toggle(item)} />,
    [model],
  );
  return (
    <TitledPage
      title="会议历史"
      right={
        <>
          <MyOnlyIconButton
            icon={Download}
            label="导出"
            onClick={({ currentTarget }) => exportAs(currentTarget)}
          />
          <MyOnlyIconButton
            icon={ArrowDownUp}
            label="排序"
            onClick={({ currentTarget }) => sort(currentTarget)}
          />
        </>
      }
    >
      <p class={styles.columns}>
        <span>{model.firstJoinTime && timeText(model.firstJoinTime, formatToNormal3)}</span>
        <span>入会时间</span>
        <span>离会时间</span>
        <span>在会时长</span>
      </p>
      <SectionList
        sections={[{ items: model.rows.value }]}
        keyOf={({ visit }) => visit.id}
        rowHeight={ROW_HEIGHT}
        row={row}
      />
    </TitledPage>
  );
}
