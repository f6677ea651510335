import { type ComponentProps, render } from 'preact';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { watchScreen } from '../../core/screen';
import { ChoicePanel } from './ChoicePanel';
import '../theme.css';

let root: HTMLElement;
afterEach(() => {
  render(null, root);
  root.remove();
});

const options = ['不静音', '全体静音', '多于6人静音'].map((title, id) => ({
  id,
  title,
  note: `已选择 ${title}`,
}));
function show(props: Partial<ComponentProps<typeof ChoicePanel>>) {
  const onDone = vi.fn((chosen: readonly { id: unknown }[]) => chosen.map(({ id }) => id));
  const panelPage = { close: vi.fn(), onBack: undefined as (() => boolean) | undefined };
  watchScreen();
  root = document.body.appendChild(document.createElement('div'));
  render(
    <ChoicePanel
      page={panelPage}
      title="成员静音"
      sections={[{ items: options }]}
      onDone={onDone}
      {...props}
    />,
    root,
  );
  return { panelPage, done: () => onDone.mock.results.map(({ value }) => value) };
}
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('ticks an option once `choose` accepts it, and passes it to onDone when the page is closed', async () => {
  const { panelPage, done } = show({ chosen: [0], choose: async ({ id }) => id !== 1 });
  await press('全体静音');
  expect(root.querySelector('[aria-pressed=true]')?.textContent).toBe('不静音');
  panelPage.onBack?.();
  expect([panelPage.close.mock.calls.length, done()]).toEqual([1, []]);
  await press('多于6人静音');
  await expect.element(page.getByText('已选择 多于6人静音')).toBeVisible();
  await press('返回');
  expect(done()).toEqual([[2]]);
});

test('a rejected option stays unticked', async () => {
  show({ several: true, confirm: '添加', choose: ({ id }) => id !== 1 });
  await page.getByLabelText('全体静音').click();
  expect(root.querySelectorAll(':checked')).toHaveLength(0);
  await page.getByLabelText('不静音').click();
  await expect.element(page.getByLabelText('不静音')).toBeChecked();
});

test('if the user can tick several options, only the confirm button passes them to onDone, in the order of ticking', async () => {
  const { panelPage, done } = show({ several: true, confirm: '添加' });
  await expect.element(page.getByText('添加')).toBeDisabled();
  for (const name of ['多于6人静音', '不静音', '全体静音', '多于6人静音'])
    await page.getByLabelText(name).click();
  panelPage.onBack?.();
  expect(done()).toEqual([]);
  await press('添加');
  expect(done()).toEqual([[0, 1]]);
});
