import type { Route } from '../core/navigation';

/** The routes of all features. */
export const routes = Object.values(
  import.meta.glob<Route[]>('./**/routes.ts', { eager: true, import: 'default' }),
).flat();
