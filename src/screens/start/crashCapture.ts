import { AppConfig } from '../../core/AppConfig';
import { maskSecrets } from '../../core/errors';
import { userDefault } from '../../core/UserDefault';
import { hostChannel } from '../../host/channels';

const crashReports = hostChannel('crashReports');
const SIGNED_OUT = '未登录';
const uploaded = new WeakSet<object>();

function uploadException(error: unknown) {
  if (error instanceof Object) {
    if (uploaded.has(error)) return;
    uploaded.add(error);
  }
  const { message, stack } = error instanceof Error ? error : { message: String(error), stack: '' };
  crashReports.tell('postCatchedException', {
    crash_message: maskSecrets(message),
    crash_detail: maskSecrets(stack ?? ''),
  });
}

/** Reports unhandled errors to the crash-report service, with the id and phone number of the user. */
export function captureCrashes() {
  window.addEventListener('error', ({ error, message }) => uploadException(error ?? message));
  window.addEventListener('unhandledrejection', ({ reason }) => uploadException(reason));
  crashReports.tell('initBugly', { appId: AppConfig.crashReportAppId, channel: null });
  userDefault.userid.subscribe((id) => crashReports.tell('setUserId', { userId: id || SIGNED_OUT }));
  userDefault.userTel.subscribe((tel) =>
    crashReports.tell('putUserData', { key: 'usertel', value: tel || SIGNED_OUT }),
  );
}
