import { computed, signal } from '@preact/signals';
import { GroupMode } from '../../../api/records/meeting';
import { onAbort } from '../../../core/abortSignals';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { showNotice } from '../../../ui/overlays/notice';
import { request } from '../../request';

const MOST_GROUPS = 50;

/** By the ids of the choices. */
const MODES = [GroupMode.automatic, GroupMode.byHost, GroupMode.free];

export class CreateGroupViewModel {
  readonly groupNum = signal('1');
  /** How members are allotted. */
  readonly allotType = signal(0);
  /** 1 starts the discussion at once. */
  readonly createType = signal(0);
  /** The number of groups that was typed last. */
  readonly #count = signal(1);
  /** How many each group gets, without the host. */
  readonly personNum = computed(() =>
    Math.ceil((this.meeting.members.memberList.value.length - 1) / this.#count.value),
  );

  readonly #create: () => void;

  constructor(
    page: Pick<Page<'/CreateGroup'>, 'close' | 'signal'>,
    private readonly meeting: Meeting,
  ) {
    const ask = () =>
      meeting.groups.createMeetingGroup(
        Number(this.groupNum.value),
        MODES[this.allotType.value]!,
        this.createType.value === 1,
      );
    this.#create = request(page, ask, () => page.close(1));
    onAbort(page.signal, this.groupNum.subscribe(this.#read));
  }

  /** None at all becomes one; an empty field changes nothing. */
  #read = (typed: string) => {
    if (typed && !Number(typed)) this.groupNum.value = '1';
    else if (typed) this.#count.value = Number(typed);
  };

  /** One group more or less, within the limits. */
  step(by: 1 | -1) {
    const next = Number(this.groupNum.value) + by;
    this.groupNum.value = String(Math.max(1, Math.min(MOST_GROUPS, next)));
  }

  clickCreate = () => {
    const { value } = this.groupNum;
    if (!value) void showNotice('分组数不能为空', 'warning');
    else if (Number(value) > MOST_GROUPS) void showNotice(`分组数不能大于${MOST_GROUPS}`, 'warning');
    else this.#create();
  };
}
