import { AppConfig } from '../core/AppConfig';
import { hostChannel } from '../host/channels';
import { showAlert } from '../ui/overlays/alerts';

const OPTIONS = {
  captcha_id: AppConfig.captchaId,
  is_debug: false,
  is_no_sense_mode: false,
  dimAmount: 0.8,
  is_touch_outside_disappear: true,
  timeout: 8000,
  is_hide_close_button: false,
  use_default_fallback: true,
  failed_max_retry_count: 4,
  language_type: 'zh-CN',
  is_close_button_bottom: true,
  styleConfig: {
    radius: 10,
    titleBar: { align: 'center', color: '#25D4D0', size: 18, weight: 'bold', padding: 10 },
    body: { paddingTop: 15, paddingBottom: 15 },
    border: { color: '#25D4D0', radius: 10 },
    slider: { background: '#DC143C' },
    executeButton: { background: '#DC143C', radius: 10 },
  },
};

/** Without a host app, the captcha is a dialog with one button. */
async function showDialog() {
  const question = { title: '安全验证', content: '验证后即可获取验证码', confirm: '验证', cancel: '取消' };
  return (await showAlert(question)) ? { validate: 'browser' } : null;
}

const channel = hostChannel('captcha', { show: showDialog });

/** Initialises the captcha. An error can be ignored here, because `showCaptchaPlugin` handles it later. */
export const initCaptchaPlugin = () => channel.tell('init', OPTIONS);

/**
 * Shows the captcha. Returns its result, which the request for a verification code needs, or `undefined` if the user
 * has closed it. Returns "" if the captcha can't be shown. The service then decides whether to accept the request.
 */
export const showCaptchaPlugin = (): Promise<string | undefined> =>
  channel.call('show').then(
    (passed) => passed?.validate,
    () => '',
  );
