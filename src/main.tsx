import { effect } from '@preact/signals';
import { render } from 'preact';
import { loadWithRetry } from './core/loadWithRetry';
import { navigation } from './core/navigation';
import { followBuilds } from './core/newerBuild';
import { session } from './core/session';
import { hasHostApp } from './host/channels';
import { methodChannelManager } from './host/MethodChannelManager';
import { signInAgain } from './screens/login/signInAgain';
import { routes } from './screens/routes';
import { startUp } from './screens/start/startUp';
import { manageFocus } from './ui/focus/manageFocus';
import { Layers } from './ui/overlays/Layers';
import { showNotice } from './ui/overlays/notice';
import { PageStack } from './ui/pages/PageStack';
import './ui/theme.css';

async function main() {
  followBuilds();
  navigation.use(routes, () => showNotice('网络连接异常，请检查网络', 'fail'));
  session.onExpired(signInAgain);
  const browser = hasHostApp ? undefined : await loadWithRetry(() => import('./console/browser'));
  const hostConsole = browser?.isLocal ? await import('./console/hostConsole') : undefined;
  await startUp(browser?.store ?? localStorage);
  navigation.replaceAll((await hostConsole?.applyParameters()) ? '/bottomTabbar' : '/init');
  effect(() => {
    const isFirstPageReady = navigation.pages.value.some(
      ({ options, view }) => !options.overlay && view.value,
    );
    if (isFirstPageReady) document.getElementById('launch')?.remove();
  });
  methodChannelManager.start(() =>
    import('./screens/hostCalls/hostMethods').then(({ hostMethods }) => hostMethods),
  );
  manageFocus();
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
