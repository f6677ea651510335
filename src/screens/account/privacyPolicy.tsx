import { useEffect } from 'preact/hooks';
import { AppConfig } from '../../core/AppConfig';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import styles from './privacyPolicy.module.css';

const load = () => import('../../ui/web/MyWebViewPage');

/** Answers how to open it. Its page is loaded ahead, and says so when there is no network by then. */
export function usePrivacyPolicy() {
  useEffect(() => void load().catch(() => {}), []);
  return async () => (await load()).openWebPage(`${AppConfig.privacy}/yinsi/index/index.html`, '隐私政策');
}

/** The link in a line of text. */
export const PrivacyPolicy = ({ children = '《隐私政策》' }: { children?: string }) => (
  <MyOnlyTextButton class={styles.link} onClick={usePrivacyPolicy()}>
    {children}
  </MyOnlyTextButton>
);
