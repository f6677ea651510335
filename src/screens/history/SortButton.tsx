import type { Signal } from '@preact/signals';
import { ArrowDownUp } from 'lucide';
import { type Order, orders } from '../../core/timeOrder';
import { type PopMenuRow, showPopMenu } from '../../ui/overlays/popMenu';
import { MyOnlyIconButton } from '../../ui/small/buttons';

/** The rows of a menu that sets the order of a list. */
export const orderRows = <T extends string>(names: readonly T[], order: Signal<T>): PopMenuRow[] =>
  names.map((title) => ({
    title,
    checked: title === order.value,
    run: () => {
      order.value = title;
    },
  }));

/** Sorts a list by newest or oldest first. */
export const SortButton = ({ order, disabled }: { order: Signal<Order>; disabled?: boolean }) => (
  <MyOnlyIconButton
    icon={ArrowDownUp}
    label="排序"
    disabled={disabled}
    onClick={({ currentTarget }) => void showPopMenu(currentTarget, orderRows(orders, order))}
  />
);
