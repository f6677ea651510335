export const orders = ['最新到最旧', '最旧到最新'] as const;
export type Order = (typeof orders)[number];

/** Sorts items by time. Those without a time count as the oldest. */
export function byTime<T>(items: readonly T[], timeOf: (item: T) => Date | undefined, order: Order): T[] {
  const sign = order === '最新到最旧' ? -1 : 1;
  const milliseconds = (item: T) => timeOf(item)?.getTime() ?? 0;
  return [...items].sort((one, other) => sign * (milliseconds(one) - milliseconds(other)));
}
