import { computed, signal } from '@preact/signals';
import type { MemberDataModel } from '../../api/records/member';
import { clock } from '../../core/clock';
import { spreadsheet } from '../../core/spreadsheet';
import { exportFile, openFile } from '../../platform/files';
import { showAlert } from '../../ui/overlays/alerts';
import { byName, COLUMNS, type Order, sorted, tableOf, type Visit, visitsOf } from './attendance';

/** The first visit of a person, or one of the others while the person's row is expanded. */
export interface AttendanceRow {
  visit: Visit;
  /** All visits of people with that name. */
  visits: readonly Visit[];
  isOpen: boolean;
}

export class HistoryMeetMemberListViewModel {
  readonly order = signal<Order>('入会时间');
  readonly #expanded = signal<ReadonlySet<Visit>>(new Set());
  readonly #visits: readonly Visit[];
  readonly #sorted = computed(() => sorted(this.#visits, this.order.value));
  readonly rows = computed(() =>
    byName(this.#sorted.value).flatMap((visits): AttendanceRow[] => {
      const isOpen = this.#expanded.value.has(visits[0] as Visit);
      return visits.slice(0, isOpen ? undefined : 1).map((visit) => ({ visit, visits, isOpen }));
    }),
  );

  constructor(userList: readonly MemberDataModel[]) {
    // visits that are equal in the selected order stay in the order of joining
    this.#visits = sorted(visitsOf(userList), '入会时间');
  }

  /** When the first member of the list joined, in seconds since 1970. Skips members without a recorded time. */
  get firstJoinTime() {
    return this.#sorted.value.find(({ joinTime }) => joinTime)?.joinTime;
  }

  readonly toggle = ({ visits: [first], isOpen }: AttendanceRow) => {
    const expanded = new Set(this.#expanded.value);
    if (isOpen) expanded.delete(first as Visit);
    else expanded.add(first as Visit);
    this.#expanded.value = expanded;
  };

  readonly exportFile = async (exportAll: boolean) => {
    const rows = tableOf(this.#sorted.value, exportAll);
    const name = `${exportAll ? '' : '去重'}联系人名单${clock.now()}.xlsx`;
    const path = await exportFile('download', name, () => spreadsheet('参会人', COLUMNS, rows));
    if (!path) return;
    const content = `联系人名单导出路径为：${path}`;
    if (await showAlert({ title: '提示', content, confirm: '我知道了' })) openFile(path);
  };
}
