import { render } from 'preact';
import { methodChannelManager } from './core/MethodChannelManager';
import { navigation } from './core/navigation';
import { session } from './core/session';
import { startUp } from './core/startUp';
import { hasHost } from './platform/channels';
import { routes } from './screens/routes';
import { signInAgain } from './screens/signInAgain';
import { steerFocus } from './ui/focus';
import { Layers } from './ui/Layers';
import { showNotice } from './ui/notice';
import { PageStack } from './ui/PageStack';
import './ui/theme.css';

async function main() {
  navigation.use(routes, () => showNotice('网络连接异常，请检查网络', 'fail'));
  session.onExpired(signInAgain);
  const browser = hasHost ? undefined : await import('./platform/web/browser');
  await startUp(browser?.storeOfAddress() ?? localStorage);
  navigation.replaceAll((await browser?.applyAddress()) ? '/bottomTabbar' : '/init');
  methodChannelManager.start(() => import('./api/hostMethods').then(({ hostMethods }) => hostMethods));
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
