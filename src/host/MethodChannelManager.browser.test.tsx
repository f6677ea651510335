import { render } from 'preact';
import { useState } from 'preact/hooks';
import { expect, test, vi } from 'vitest';
import { navigation, type Page } from '../core/navigation';
import { PageStack } from '../ui/pages/PageStack';
import { methodChannelManager } from './MethodChannelManager';

const handleCall = methodChannelManager.platformCallHandler;

test('a call of the host app reaches each open page once, also a page that is still being loaded', async () => {
  const heard = vi.fn();
  const view =
    (name: string) =>
    ({ page }: { page: Pick<Page, 'signal'> }) => {
      useState(() => methodChannelManager.handle({ joinGroup: (data) => heard(name, data) }, page.signal));
      return null;
    };
  let load = () => {};
  const loaded = new Promise<void>((done) => {
    load = done;
  });
  navigation.use([{ name: '/slow', load: () => loaded.then(() => ({ default: view('slow') })) }]);
  render(<PageStack />, document.body.appendChild(document.createElement('div')));
  await navigation.show('/open', view('open')).rendered;

  void navigation.openForHost('/slow');
  for (const data of [1, 2]) await handleCall('joinGroup', data);
  expect(heard.mock.calls).toEqual([
    ['open', 1],
    ['open', 2],
  ]);
  load();
  await navigation.pages.value[1]!.rendered;
  await handleCall('joinGroup', 3);
  await navigation.show('/later', view('later')).rendered;
  expect(heard.mock.calls.slice(2)).toEqual([
    ['slow', 1],
    ['slow', 2],
    ['open', 3],
    ['slow', 3],
  ]);
});
