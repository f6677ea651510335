import { render } from 'preact';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { navigation } from '../../core/navigation';
import { watchScreen } from '../../core/screen';
import { Layers } from '../../ui/overlays/Layers';
import { PageStack } from '../../ui/pages/PageStack';
import '../../ui/theme.css';
import routes from './routes';

const SVG = '<svg xmlns="http://www.w3.org/2000/svg"/>';
const picture = (name: string) => ({ name, url: `data:image/svg+xml,${SVG}#${name}` });
const button = (name: string) => page.getByRole('button', { name, exact: true });

beforeEach(() => {
  watchScreen();
  navigation.use(routes);
  navigation.show('/below', () => null);
  const root = document.body.appendChild(document.createElement('div'));
  render(
    <>
      <PageStack />
      <Layers />
    </>,
    root,
  );
  return () => {
    render(null, root);
    root.remove();
  };
});
afterEach(() => vi.restoreAllMocks());

test('returns the photos that the user left selected', async () => {
  const pictures = [picture('甲'), { name: '坏', url: 'javascript:alert(1)' }, picture('乙'), picture('丙')];
  const result = navigation.openForHost('/SelectPhoto', { pictures });
  await button('丙').click();
  await button('预览').click();
  await button('乙').click();
  await button('选择').click();
  await expect.element(page.getByText('已选1张').last()).toBeVisible();
  await button('完成').click();
  expect(await result).toEqual([picture('甲')]);
  expect(navigation.current.value).toBe('/below');
});

test('returns no photos if the user deselects all of them in the preview', async () => {
  const result = navigation.openForHost('/PicturePreview', { pictures: [picture('甲')] });
  await button('选择').click();
  await button('完成').click();
  expect(await result).toEqual([]);
});

test('adds photos of the device, and rejects one that the browser cannot decode', async () => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    const { items, files } = new DataTransfer();
    items.add(new File([SVG], '甲', { type: 'image/svg+xml' }));
    items.add(new File(['ftypheic'], '乙', { type: 'image/heic' }));
    this.files = files;
    this.dispatchEvent(new Event('change'));
  });
  void navigation.openForHost('/SelectPhoto');
  await button('从设备中选择').click();
  await expect.element(page.getByText('1张照片无法使用')).toBeVisible();
  await expect.element(page.getByText('已选1张')).toBeVisible();
  await expect.element(button('甲')).toBeVisible();
});
