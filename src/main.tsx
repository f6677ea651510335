import { effect } from '@preact/signals';
import { render } from 'preact';
import { untilLoaded } from './core/loading';
import { navigation } from './core/navigation';
import { followBuilds } from './core/newerBuild';
import { session } from './core/session';
import { hasHost } from './host/channels';
import { methodChannelManager } from './host/MethodChannelManager';
import { signInAgain } from './screens/login/signInAgain';
import { routes } from './screens/routes';
import { startUp } from './screens/start/startUp';
import { Layers } from './ui/above/Layers';
import { showNotice } from './ui/above/notice';
import { steerFocus } from './ui/focus/steerFocus';
import { PageStack } from './ui/pages/PageStack';
import './ui/theme.css';

async function main() {
  followBuilds();
  navigation.use(routes, () => showNotice('网络连接异常，请检查网络', 'fail'));
  session.onExpired(signInAgain);
  const browser = hasHost ? undefined : await untilLoaded(() => import('./console/browser'));
  await startUp(browser?.storeOfAddress() ?? localStorage);
  navigation.replaceAll((await browser?.applyAddress()) ? '/bottomTabbar' : '/init');
  effect(() => {
    const hasCome = navigation.pages.value.some(({ overlay, view }) => !overlay && view.value);
    if (hasCome) document.getElementById('launch')?.remove();
  });
  methodChannelManager.start(() =>
    import('./screens/hostCalls/hostMethods').then(({ hostMethods }) => hostMethods),
  );
  steerFocus();
  browser?.guardHistory();
  render(
    <>
      <PageStack />
      <Layers />
    </>,
    document.getElementById('app') as HTMLElement,
  );
}

main();
