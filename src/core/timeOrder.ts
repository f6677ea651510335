export const orders = ['最新到最旧', '最旧到最新'] as const;
export type Order = (typeof orders)[number];

/** What has no time is the oldest. */
export function byTime<T>(items: readonly T[], timeOf: (item: T) => Date | undefined, order: Order): T[] {
  const way = order === '最新到最旧' ? -1 : 1;
  const milliseconds = (item: T) => timeOf(item)?.getTime() ?? 0;
  return [...items].sort((one, other) => way * (milliseconds(one) - milliseconds(other)));
}
