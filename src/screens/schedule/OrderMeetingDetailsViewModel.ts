import { computed, signal } from '@preact/signals';
import { Trash2 } from 'lucide';
import { type OrderModel, RESERVATION_RUNNING } from '../../api/records/reservation';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import { deleteBeJoinMeeting } from '../../core/localLists';
import { navigation, type Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { showActionSheet } from '../../ui/overlays/actionSheet';
import { showNotice } from '../../ui/overlays/notice';
import { showPopMenu } from '../../ui/overlays/popMenu';
import { joinFromList, joinOwnMeeting, startMeeting } from '../joining/waysToJoin';
import { request } from '../request';
import { copyText } from '../textActions';
import { deleteOneOrAll, deleteOrderMeeting } from './cancelling';
import { loadLatest } from './latest';

/** A meeting that the user has scheduled, or another user's meeting from the join-later list. */
export class OrderMeetingDetailsViewModel {
  readonly order;
  readonly isOwn: boolean;
  readonly isCycle = computed(() => !this.page.args.needHiddenTop && Boolean(this.order.value.cycle_id));
  readonly isRunning = computed(() => this.order.value.status === RESERVATION_RUNNING);

  readonly #edit;

  constructor(private readonly page: Page<'/OrderMeetingDetails'>) {
    this.order = signal(page.args.orderModel);
    this.isOwn = Boolean(page.args.orderModel.reserve_id);
    this.#edit = request(
      page,
      (canCycle: boolean) => loadLatest(this.order.value, canCycle),
      (found, canCycle) => this.#change(found, canCycle),
    );
  }

  readonly start = () => {
    const { reserve_id = '', confid = '' } = this.order.value;
    const { signal } = this.page;
    if (!this.isOwn) return joinFromList(this.order.value, signal);
    if (this.isRunning.value) return joinOwnMeeting(confid, signal);
    return startMeeting((manager, abortSignal) => manager.startOrderMeeting(reserve_id, abortSignal), signal);
  };

  readonly invite = () => {
    const { share_text } = this.order.value;
    if (share_text) void copyText(`${userDefault.userName.value ?? ''}${share_text}`);
    else void showNotice('复制失败', 'fail');
  };

  readonly showMore = (button: Element) => {
    const edit = (title: string, canCycle: boolean) => ({
      title,
      color: 'var(--kblue)',
      run: () => this.#edit(canCycle),
    });
    if (!this.isOwn) return showPopMenu(button, [this.#removeItem]);
    const actions = this.isCycle.value
      ? [
          edit('修改本轮周期会议', true),
          edit('修改本场会议', false),
          { title: '取消会议', run: () => this.#delete(deleteOneOrAll) },
        ]
      : [
          edit('编辑', !this.page.args.needHiddenTop),
          { title: '删除', run: () => this.#delete(deleteOrderMeeting) },
        ];
    return showActionSheet('选择操作', actions);
  };

  /** Opens the list of the series. If another meeting has become the next one there, shows that one. */
  readonly showSeries = async () => {
    const next = await navigation.open('/CycleMeetList', this.order.value);
    if (next) this.order.value = next;
  };

  async #change(orderModel: OrderModel, canCycle: boolean) {
    this.order.value = orderModel;
    const edited = await navigation.open('/CreatOrderMeeting', { orderModel, canCycle });
    if (edited) this.order.value = edited;
  }

  readonly #delete = ignoreWhileBusy(async (cancelMeeting: typeof deleteOrderMeeting) => {
    if (await cancelMeeting(this.order.value)) this.page.close();
  });

  readonly #removeItem = {
    title: '从会议列表删除',
    color: 'var(--kredText)',
    rightIcon: Trash2,
    run: () => {
      deleteBeJoinMeeting(this.order.value.uuid ?? '');
      this.page.close();
    },
  };
}
