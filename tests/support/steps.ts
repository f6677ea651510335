import type { Locator, Page } from 'playwright-core';
import type { RouteName } from '../../src/core/navigation';

/** Returns the topmost layer, which has the focus: an alert, a panel or a page. */
export const top = (page: Page): Locator => page.locator('[data-scope]').filter({ visible: true }).last();

const ROLES = ['button', 'switch', 'checkbox', 'tab', 'link', 'menuitem', 'menuitemradio'] as const;

/** Finds a control of the topmost layer by its accessible name: the exact name or a pattern. */
export const control = (page: Page, name: string | RegExp): Locator =>
  ROLES.map((role) => top(page).getByRole(role, { name, exact: true }))
    .reduce((all, more) => all.or(more))
    .filter({ visible: true });

export const press = (page: Page, name: string | RegExp) => control(page, name).click();

/** Whether a switch or a toggle button is on. */
export const isOn = (page: Page, name: string | RegExp) =>
  control(page, name).evaluate((one) => (one.ariaPressed ?? one.ariaChecked) === 'true');

/** Taps the text field with this placeholder and fills it. */
export async function fill(page: Page, field: string, text: string) {
  const found = top(page).getByPlaceholder(field);
  await found.click(); // otherwise the page could move the focus later
  await found.fill(text);
}

/** Waits until the page with this name is open and loaded. */
export const onPage = (page: Page, name: RouteName) =>
  page.locator(`[data-page="${name}"][aria-busy=false]`).first().waitFor();

/** Waits until no page with this name is open. */
export const closed = (page: Page, name: RouteName) =>
  page.locator(`[data-page="${name}"]`).waitFor({ state: 'detached' });

/** Returns the names of all open pages, the topmost last. */
export const pages = (page: Page) =>
  page
    .locator('[data-page]')
    .evaluateAll((all: HTMLElement[]) => all.map(({ dataset }) => dataset.page as RouteName));

/** Opens a page as the host app does. `result` resolves when the page is closed. */
export async function open(page: Page, name: RouteName, args?: object | string) {
  const result = page.evaluate(([route, given]) => window.host?.open(route, given), [name, args] as const);
  result.catch(() => {}); // still open when the test ends
  await onPage(page, name);
  return { result };
}

/**
 * Marks everything on the screen as seen, because the application ignores Enter on controls that have just appeared.
 */
export const look = (page: Page) => page.evaluate(() => window.host?.look());

/** The keys of macOS that move the caret. */
const MAC_KEYS: Record<string, string> = {
  Home: 'Meta+ArrowLeft',
  End: 'Meta+ArrowRight',
  'Control+Home': 'Meta+ArrowUp',
  'Control+End': 'Meta+ArrowDown',
};
const keyHere = (key: string) =>
  process.platform === 'darwin' ? (MAC_KEYS[key] ?? key.replace('Control', 'Meta')) : key;

/**
 * Presses keys of a remote control or a keyboard, like a user who looks at the screen before each Enter and Escape. For
 * a key that is pressed by mistake, use `page.keyboard.press('Enter')`.
 */
export async function keys(page: Page, ...names: string[]) {
  for (const name of names) {
    if (/Enter|Escape/.test(name)) await look(page);
    await page.keyboard.press(keyHere(name));
  }
}

/** Presses an arrow key until a control with this name has the focus. */
export async function moveFocusTo(page: Page, key: string, name: string | RegExp) {
  const isThere = (found = '') => (typeof name === 'string' ? found === name : name.test(found));
  while (!isThere((await focused(page)) ?? undefined)) await keys(page, key);
}

/** Returns the name of the control that has the focus, or `undefined` if the page itself has it. */
export const focused = (page: Page) =>
  page.evaluate(() => {
    const control = document.querySelector(':focus:not([data-scope])');
    return control?.ariaLabel || control?.getAttribute('placeholder') || control?.textContent;
  });

/** Joins a meeting from the home page. The service may reject it. */
export async function join(page: Page, number = '10000001') {
  await press(page, '加入会议');
  await joinByNumber(page, number);
}

/** Joins a meeting from the page for the meeting number. */
export async function joinByNumber(page: Page, number: string) {
  await fill(page, '请输入会议号', number);
  await press(page, '加入会议');
}

/** Waits until the title of the room is this meeting number or group name. */
export const inRoom = (page: Page, title = '1000-0001') =>
  page.locator('[data-page="/InMeeting"] header').getByText(title).waitFor();

export async function leave(page: Page) {
  await press(page, '离开');
  await press(page, '离开会议');
  await closed(page, '/InMeeting');
}
