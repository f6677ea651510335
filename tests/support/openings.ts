import type { Page } from 'playwright-core';
import type { RouteName } from '../../src/core/navigation';
import { routes } from '../../src/screens/routes';
import { keys, look, onPage, open, pages } from './steps';

/** How a test opens a page, with `args` or `by`. */
interface Opening {
  /** The page that it covers, which is opened first. By default this is the home page. */
  over?: RouteName;
  /** The arguments, if the test opens the page as the host app does. */
  args?: object;
  /** Opens the page as a user does. */
  by?: (page: Page) => Promise<unknown>;
  /** The name of a control with serious effects that may have the focus first, because the page was opened for it. */
  opensOn?: string;
}

/**
 * The type of `routes.testing.ts`, which says for each page of `routes.ts` how to open it, unless the page closes by
 * itself.
 */
export type Openings = { [Name in RouteName]?: Opening | 'closes by itself' };

const files = import.meta.glob<Openings>('../../src/screens/**/routes.testing.ts', {
  eager: true,
  import: 'default',
});
const openings: Openings = Object.assign({}, ...Object.values(files));

const HOME = '/bottomTabbar';

/** The names of all pages that stay open. */
export const testablePages = routes
  .map(({ name }) => name as RouteName)
  .filter((name) => openings[name] !== 'closes by itself');

/** Opens a page, and first the page that it covers, if necessary. Returns how it was opened. */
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
