import type { Page } from 'playwright-core';
import type { RouteName } from '../../src/core/navigation';

/** How a test opens a page. */
interface Opening {
  /** The page below it, the home page unless given; opened first, by its own opening. */
  over?: RouteName;
  /** Opened as the host does, with these arguments ... */
  args?: object;
  /** ... or by hand. */
  by?: (page: Page) => Promise<unknown>;
}

/** In `routes.testing.ts`, beside `routes.ts`: one for each of its pages, or why there is nothing to walk over. */
export type Openings = { [Name in RouteName]?: Opening | 'goes on by itself' };
