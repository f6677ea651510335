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

export async function joinByNumber(page: Page, number: string) {
  await page.getByPlaceholder('请输入会议号').fill(number);
  await page.locator('[data-page="/EnterMeeting"]').getByRole('button', { name: '加入会议' }).click();
}
