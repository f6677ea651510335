import { computed, signal } from '@preact/signals';
import { GroupMode } from '../../../api/records/meeting';
import { onAbort } from '../../../core/abortSignals';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { showNotice } from '../../../ui/overlays/notice';
import { request } from '../../request';

const MAX_GROUPS = 50;

/** In the order of the choices on the page. `allotType` is the index. */
const MODES = [GroupMode.automatic, GroupMode.byHost, GroupMode.free];

export class CreateGroupViewModel {
  readonly groupNum = signal('1');
  /** How members get into a group, as an index of `MODES`. */
  readonly allotType = signal(0);
  /** 1 starts the groups at once, 0 only creates them. */
  readonly createType = signal(0);
  /** The last valid number of groups. */
  readonly #count = signal(1);
  /** The number of members in each group, without the host. */
  readonly personNum = computed(() =>
    Math.ceil((this.meeting.members.memberList.value.length - 1) / this.#count.value),
  );

  readonly #create: () => void;

  constructor(
    page: Pick<Page<'/CreateGroup'>, 'close' | 'signal'>,
    private readonly meeting: Meeting,
  ) {
    const createGroups = () =>
      meeting.groups.createMeetingGroup(
        Number(this.groupNum.value),
        MODES[this.allotType.value]!,
        this.createType.value === 1,
      );
    this.#create = request(page, createGroups, () => page.close(1));
    onAbort(page.signal, this.groupNum.subscribe(this.#readCount));
  }

  /** Replaces 0 by 1. An empty field is ignored. */
  #readCount = (typed: string) => {
    if (typed && !Number(typed)) this.groupNum.value = '1';
    else if (typed) this.#count.value = Number(typed);
  };

  /** Adds or removes a group, within the limits. */
  step(by: 1 | -1) {
    const next = Number(this.groupNum.value) + by;
    this.groupNum.value = String(Math.max(1, Math.min(MAX_GROUPS, next)));
  }

  clickCreate = () => {
    const { value } = this.groupNum;
    if (!value) void showNotice('分组数不能为空', 'warning');
    else if (Number(value) > MAX_GROUPS) void showNotice(`分组数不能大于${MAX_GROUPS}`, 'warning');
    else this.#create();
  };
}
