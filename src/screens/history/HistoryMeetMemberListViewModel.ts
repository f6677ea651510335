import { computed, signal } from '@preact/signals';
import type { MemberDataModel } from '../../api/records/member';
import { clock } from '../../core/clock';
import { spreadsheet } from '../../core/spreadsheet';
import { exportFile, openFile } from '../../platform/files';
import { showAlert } from '../../ui/overlays/alerts';
import { byName, COLUMNS, type Order, type Stay, sorted, staysOf, tableOf } from './attendance';

/** Somebody, shown by the first of their stays, or another stay of who is open. */
export interface AttendanceRow {
  stay: Stay;
  /** All stays of that name. */
  stays: readonly Stay[];
  isOpen: boolean;
}

export class HistoryMeetMemberListViewModel {
  readonly order = signal<Order>('入会时间');
  readonly #open = signal<ReadonlySet<Stay>>(new Set());
  readonly #stays: readonly Stay[];
  readonly #sorted = computed(() => sorted(this.#stays, this.order.value));
  readonly rows = computed(() =>
    byName(this.#sorted.value).flatMap((stays): AttendanceRow[] => {
      const isOpen = this.#open.value.has(stays[0] as Stay);
      return stays.slice(0, isOpen ? undefined : 1).map((stay) => ({ stay, stays, isOpen }));
    }),
  );

  constructor(userList: readonly MemberDataModel[]) {
    // those that are equal in another order stay in this one
    this.#stays = sorted(staysOf(userList), '入会时间');
  }

  /** The day on which the meeting began. */
  get firstJoinTime() {
    return this.#stays.find(({ joinTime }) => joinTime)?.joinTime;
  }

  readonly toggle = ({ stays: [first], isOpen }: AttendanceRow) => {
    const open = new Set(this.#open.value);
    if (isOpen) open.delete(first as Stay);
    else open.add(first as Stay);
    this.#open.value = open;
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
