import type { Page } from 'playwright-core';
import type { RouteName } from '../../src/core/navigation';
import { routes } from '../../src/screens/routes';
import { keys, look, onPage, open, pages } from './steps';

/** How a test opens a page. */
interface Opening {
  /** The page below it, the home page unless given; opened first, by its own opening. */
  over?: RouteName;
  /** Opened as the host does, with these arguments ... */
  args?: object;
  /** ... or by hand. */
  by?: (page: Page) => Promise<unknown>;
  /** What does harm, and has the focus first all the same: the page was opened for just that. */
  opensOn?: string;
}

/** In `routes.testing.ts`, beside `routes.ts`: one for each of its pages, or why there is nothing to walk over. */
export type Openings = { [Name in RouteName]?: Opening | 'goes on by itself' };

const files = import.meta.glob<Openings>('../../src/screens/**/routes.testing.ts', {
  eager: true,
  import: 'default',
});
const openings: Openings = Object.assign({}, ...Object.values(files));

const HOME = '/bottomTabbar';

/** The names of all routes whose pages stay. */
export const standing = routes
  .map(({ name }) => name as RouteName)
  .filter((name) => openings[name] !== 'goes on by itself');

/** Opens a page and what it lies on, unless that is there from the page before, and sees what it shows. Answers how. */
export async function show(page: Page, name: RouteName): Promise<Opening> {
  const opening = openings[name];
  if (typeof opening !== 'object')
    throw new Error(`${name} has no opening in the routes.testing.ts beside its routes.ts`);
  const { over = HOME, args, by } = opening;
  const isOnTop = async () => (await pages(page)).pop() === over;
  if (name === HOME) await page.reload();
  else {
    if (!(await isOnTop())) await keys(page, 'Escape');
    if (!(await isOnTop())) await show(page, over);
    if (by) await by(page);
    else await open(page, name, args);
  }
  await onPage(page, name);
  await page.locator(`[data-page="${name}"] [data-loading]`).first().waitFor({ state: 'detached' });
  await look(page);
  return opening;
}
