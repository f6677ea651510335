import { expect, test } from 'vitest';
import { navigation } from '../core/navigation';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';

test('hides the pages behind a panel that the host app has opened, until half a second after the last one has closed', async () => {
  window.hostPort = { onmessage: null, postMessage() {} };
  const { openOverHostApp, hiddenPageCount } = await import('./hostScreen');
  const time = new TestTime();
  userDefault.open(localStorage);
  userDefault.isFirstStart.value = false;
  const load = async () => ({ default: () => null });
  navigation.use([
    { name: '/page', load },
    { name: '/panel', load, overlay: true },
    { name: '/call', load, isCall: true },
  ]);
  const hidden = () => {
    const names = navigation.pages.value.map(({ name }) => name);
    return [names.slice(0, hiddenPageCount.value).join(' '), names.slice(hiddenPageCount.value).join(' ')];
  };
  const close = () => navigation.back();
  navigation.show('/home', () => null);
  void openOverHostApp('/page', undefined);
  expect(hidden()).toEqual(['', '/home /page']);
  void openOverHostApp('/panel', undefined);
  expect(hidden()).toEqual(['/home /page', '/panel']);
  close();
  close();
  await time.advance(400);
  expect(hidden()).toEqual(['/home', '']);
  void openOverHostApp('/panel', undefined);
  void openOverHostApp('/panel', undefined);
  await time.advance(400);
  expect(hidden()).toEqual(['/home', '/panel /panel']);
  close();
  close();
  void openOverHostApp('/page', undefined);
  await time.advance(400);
  expect(hidden()).toEqual(['/home', '/page']);
  await time.advance(100);
  expect(hidden()).toEqual(['', '/home /page']);
  close();
  void navigation.openForHost('/call');
  void openOverHostApp('/panel', undefined);
  expect(hidden()).toEqual(['/home', '/panel /call']);
});
