import type { Locator, Page } from 'playwright-core';
import type { RouteName } from '../../src/core/navigation';

/** What a person does with the application, and sees of it. */

/** What lies on top and has the focus: an alert, a panel or a page. */
export const top = (page: Page): Locator => page.locator('[data-scope]').filter({ visible: true }).last();

const ROLES = ['button', 'switch', 'checkbox', 'tab', 'link', 'menuitem', 'menuitemradio'] as const;

/** What can be pressed on top, by its accessible name: all of it, or a pattern. */
export const control = (page: Page, name: string | RegExp): Locator =>
  ROLES.map((role) => top(page).getByRole(role, { name, exact: true }))
    .reduce((all, more) => all.or(more))
    .filter({ visible: true });

export const press = (page: Page, name: string | RegExp) => control(page, name).click();

/** Whether a switch is on, or a button of the room that says so. */
export const isOn = (page: Page, name: string | RegExp) =>
  control(page, name).evaluate((one) => (one.ariaPressed ?? one.ariaChecked) === 'true');

/** Taps the field with this placeholder and writes a text into it. */
export async function fill(page: Page, field: string, text: string) {
  const found = top(page).getByPlaceholder(field);
  await found.click(); // from then on the page leaves the focus there
  await found.fill(text);
}

/** Waits until a page of this name stands. */
export const onPage = (page: Page, name: RouteName) =>
  page.locator(`[data-page="${name}"][aria-busy=false]`).first().waitFor();

/** Waits until no page of this name is open. */
export const closed = (page: Page, name: RouteName) =>
  page.locator(`[data-page="${name}"]`).waitFor({ state: 'detached' });

/** The names of all open pages, the one on top last. */
export const pages = (page: Page) =>
  page
    .locator('[data-page]')
    .evaluateAll((all: HTMLElement[]) => all.map(({ dataset }) => dataset.page as RouteName));

/** Opens a page as the host application does; `result` is what it will be closed with. */
export async function open(page: Page, name: RouteName, args?: object | string) {
  const result = page.evaluate(([route, given]) => window.host?.open(route, given), [name, args] as const);
  result.catch(() => {}); // still open when the test ends
  await onPage(page, name);
  return { result };
}

/** Sees all that is there now. */
export const look = (page: Page) => page.evaluate(() => window.host?.look());

/**
 * Keys of a remote control or a keyboard, one after the other, by somebody who looks before an Enter and a step back.
 * One that comes by mistake, as the second of two, is `page.keyboard.press('Enter')`.
 */
export async function keys(page: Page, ...names: string[]) {
  for (const name of names) {
    if (/Enter|Escape/.test(name)) await look(page);
    await page.keyboard.press(name);
  }
}

/** Presses an arrow key until this control has the focus. */
export async function steer(page: Page, key: string, name: string | RegExp) {
  const isThere = (found = '') => (typeof name === 'string' ? found === name : name.test(found));
  while (!isThere((await focused(page)) ?? undefined)) await keys(page, key);
}

/** What has the focus, by its name; nothing while a page as a whole has it. */
export const focused = (page: Page) =>
  page.evaluate(() => {
    const control = document.querySelector(':focus:not([data-scope])');
    return control?.ariaLabel || control?.getAttribute('placeholder') || control?.textContent;
  });

/** From the home page into a meeting, as far as the service lets them. */
export async function join(page: Page, number = '10000001') {
  await press(page, '加入会议');
  await joinByNumber(page, number);
}

/** The same from the page where the number is typed. */
export async function joinByNumber(page: Page, number: string) {
  await fill(page, '请输入会议号', number);
  await press(page, '加入会议');
}

/** Waits until the room has this number, or the name of this group, as its title: its cards name other rooms. */
export const inRoom = (page: Page, title = '1000-0001') =>
  page.locator('[data-page="/InMeeting"] header').getByText(title).waitFor();

export async function leave(page: Page) {
  await press(page, '离开');
  await press(page, '离开会议');
  await closed(page, '/InMeeting');
}
