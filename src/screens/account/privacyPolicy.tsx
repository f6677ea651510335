import { AppConfig } from '../../core/AppConfig';
import { MyOnlyTextButton } from '../../ui/small/buttons';

export async function openPrivacyPolicy() {
  const { openWebPage } = await import('../../ui/web/MyWebViewPage');
  openWebPage(`${AppConfig.web}/yinsi/index/index.html`, '隐私政策');
}

/** The link in a line of text. */
export const PrivacyPolicy = () => (
  <MyOnlyTextButton style={{ fontSize: 'inherit' }} onClick={openPrivacyPolicy}>
    《隐私政策》
  </MyOnlyTextButton>
);
