import { AppConfig } from '../../core/AppConfig';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { openWebPage } from '../../ui/web/MyWebViewPage';
import styles from './privacyPolicy.module.css';

export const openPrivacyPolicy = () => openWebPage(`${AppConfig.privacy}/yinsi/index/index.html`, '隐私政策');

/** A link within a line of text. */
export const PrivacyPolicy = ({ children = '《隐私政策》' }: { children?: string }) => (
  <MyOnlyTextButton class={styles.link} onClick={openPrivacyPolicy}>
    {children}
  </MyOnlyTextButton>
);
