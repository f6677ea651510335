import type { Route } from '../core/navigation';

/** Every feature's rows of the route table. */
export const routes = Object.values(
  import.meta.glob<Route[]>('./**/routes.ts', { eager: true, import: 'default' }),
).flat();
