import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { parseVariants, variantDescriptions } from '../service/variants';
import { useApp } from './support/app';
import { control, inRoom, isOn, onPage, press } from './support/steps';

const app = useApp();

/** All variants at once, or those in the environment variable `VARIANTS`. */
const variants = process.env.VARIANTS
  ? parseVariants(process.env.VARIANTS)
  : Object.keys(variantDescriptions);

const waitForShare = (page: Page, sharer: string) =>
  page.getByRole('img', { name: `${sharer}的共享` }).waitFor({ state: 'attached' });

test('the host admits, mutes and removes a member, and takes over their share, with all variants of the service', async () => {
  expect(await app.dev('variants', { variants })).toMatchObject({ result: 0 });
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2, { device: 'pad' })]);
  const choose = async (action: string) => {
    await press(zhang, /^李四/);
    await press(zhang, action);
  };
  await press(zhang, '参会人');
  await choose('移至等待室');
  await onPage(li, '/WaitingRoom');
  await press(zhang, '准入');
  await inRoom(li);
  await press(li, '麦克风');
  await control(zhang, /^李四.*麦克风已开/).waitFor();
  await choose('静音');
  await expect.poll(() => isOn(li, '麦克风')).toBe(false);
  await control(zhang, /^李四.*麦克风已开/).waitFor({ state: 'detached' });
  await choose('取消静音');
  await press(li, '解除静音');
  await control(zhang, /^李四.*麦克风已开/).waitFor();
  await press(li, '共享');
  await press(li, /屏幕/);
  await waitForShare(zhang, '李四');
  await press(zhang, '关闭');
  for (const name of ['共享', '共享', /屏幕/, '继续共享']) await press(zhang, name);
  await waitForShare(li, '张三');
  for (const name of ['共享', '离开共享']) await press(li, name);
  await press(zhang, '参会人');
  await choose('移除');
  await press(zhang, '移除');
  await li.getByText('主持人将您移出会议').waitFor();
  await onPage(li, '/bottomTabbar');
  await press(zhang, '更多');
  await control(zhang, '创建分组').waitFor();
  await press(zhang, '会议设置');
  await control(zhang, /^云录制视图/).waitFor();
});
