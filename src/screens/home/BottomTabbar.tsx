import { useSignal } from '@preact/signals';
import type { Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { Scope } from '../../ui/focus/Scope';
import { LeftDrawer } from '../account/LeftDrawer';
import styles from './BottomTabbar.module.css';
import { MeetingHome } from './MeetingHome';

/** The main page after signing in: the home page, and a drawer with the user's account. */
export default function BottomTabbar({ page }: { page: Page<'/bottomTabbar'> }) {
  const drawer = useSignal(false);
  const show = (open: boolean) => () => {
    drawer.value = open;
  };
  page.onBack = () => {
    if (isTv.value && drawer.value) drawer.value = false;
    else methodChannelManager.goToBackground();
    return true;
  };

  return (
    <>
      <MeetingHome page={page} showDrawer={show(true)} />
      {drawer.value && (
        <Scope class={styles.barrier}>
          <div class={styles.beside} onClick={show(false)} aria-hidden />
          <aside class={styles.drawer} aria-label="我的">
            <LeftDrawer leftDrawClose={show(false)} />
          </aside>
        </Scope>
      )}
    </>
  );
}
