import { render } from 'preact';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { navigation } from '../../core/navigation';
import { watchScreen } from '../../core/screen';
import { PageStack } from '../../ui/pages/PageStack';
import '../../ui/theme.css';
import routes from './routes';

const picture = (name: string) => ({
  name,
  url: `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>#${name}`,
});

test('the host gets the pictures that were not left out', async () => {
  watchScreen();
  navigation.use(routes);
  navigation.show('/below', () => null);
  render(<PageStack />, document.body.appendChild(document.createElement('div')));

  const pictures = [picture('甲'), { name: '坏', url: 'javascript:alert(1)' }, picture('乙'), picture('丙')];
  const answer = navigation.openForHost('/SelectPhoto', { pictures });
  await page.getByRole('button', { name: '丙', exact: true }).click();
  await page.getByRole('button', { name: '预览' }).click();
  await page.getByRole('button', { name: '乙', exact: true }).click();
  await page.getByRole('button', { name: '选择', exact: true }).click();
  await expect.element(page.getByText('已选1张').last()).toBeVisible();
  await page.getByRole('button', { name: '完成' }).click();
  expect(await answer).toEqual([picture('甲')]);
  expect(navigation.current.value).toBe('/below');
});
