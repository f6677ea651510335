const setting = (name: string, value: string): string => import.meta.env?.[`VITE_${name}`] ?? value;

/** Paths follow an address, each with a "/" of its own. */
const address = (name: string, value = '') => setting(name, value).replace(/\/+$/, '');

const web = address('WEB');

/**
 * What a build can be set to: `VITE_API=https://... npm run build`. An empty address is the one that
 * the application was loaded from.
 */
export const AppConfig = {
  title: 'Tarsel云会议',
  version: setting('VERSION', '1.0.0'),
  /** The REST service. */
  api: address('API'),
  /** The push channel, a ws or wss address. */
  push: address('PUSH'),
  /** Avatars and the whiteboard page. */
  web,
  /** The privacy policy: on a server of its own, the web has another port for it. */
  privacy: address('PRIVACY', web ? web.replace(/(:\d+)?$/, ':9990') : ''),
  /** Recorded media. */
  media: address('MEDIA'),
  /** What this kind of client is called when somebody signs in. */
  clientKind: setting('CLIENT_KIND', 'app'),
  /** Where users call with questions and complaints. */
  feedbackTel: setting('FEEDBACK_TEL', '400-800-0000'),
  /** What a SIP or H.323 room system dials to come into a meeting. */
  sipGatewayAddress: setting('SIP_GATEWAY', 'sip.example.com'),
  /** The number of the customer service's meeting, if there is one. */
  customerServiceMeeting: setting('CUSTOMER_SERVICE_MEETING', ''),
  weiXinAppId: setting('WEIXIN_APP_ID', 'wx3e86c1f04d9a27b5'),
  captchaId: setting('CAPTCHA_ID', 'd4e9a71c0b58f36e2a97c1d05b84e6f3'),
  crashReportAppId: setting('CRASH_REPORT_APP_ID', '7c05e2f9b4'),
};
