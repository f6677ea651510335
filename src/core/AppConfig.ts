const setting = (name: string, value: string): string => import.meta.env?.[`VITE_${name}`] ?? value;

/** Removes slashes at the end, because paths begin with one. */
const serverUrl = (name: string, value = '') => setting(name, value).replace(/\/+$/, '');

const web = serverUrl('WEB');

/**
 * The settings of a build. Example: `VITE_API=https://api.example npm run build`. An empty URL stands for the origin that
 * the application was loaded from.
 */
export const AppConfig = {
  title: 'Tarsel云会议',
  version: setting('VERSION', '1.0.0'),
  /** The REST service. */
  api: serverUrl('API'),
  /** The push service, a `wss:` URL. */
  push: serverUrl('PUSH'),
  /** Avatars, the whiteboard page and invitation links. */
  web,
  /** The privacy policy. The usual web server has it on port 9990. */
  privacy: serverUrl('PRIVACY', web ? web.replace(/(:\d+)?$/, ':9990') : ''),
  /** Recordings. */
  media: serverUrl('MEDIA'),
  /** The `device` in sign-in requests. */
  clientKind: setting('CLIENT_KIND', 'app'),
  /** The phone number of the support. */
  feedbackTel: setting('FEEDBACK_TEL', '400-800-0000'),
  /** The address that SIP and H.323 room systems dial to join a meeting. */
  sipGatewayAddress: setting('SIP_GATEWAY', 'sip.example.com'),
  /** The number of the customer service's meeting, if there is one. */
  customerServiceMeeting: setting('CUSTOMER_SERVICE_MEETING', ''),
  weiXinAppId: setting('WEIXIN_APP_ID', 'wx3e86c1f04d9a27b5'),
  captchaId: setting('CAPTCHA_ID', 'd4e9a71c0b58f36e2a97c1d05b84e6f3'),
  crashReportAppId: setting('CRASH_REPORT_APP_ID', '7c05e2f9b4'),
};
