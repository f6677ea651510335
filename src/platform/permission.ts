import { EventBus } from '../core/EventBus';
import { hostChannel } from '../host/channels';
import type { Permission } from '../host/protocol';
import { showAlert } from '../ui/overlays/alerts';

/** The explanation after the user has refused a permission. */
interface Explanation {
  title: string;
  content: string;
  /** Shown with the system's request. */
  reason?: string;
  /** Shows the explanation after each refusal, not only when the system doesn't ask the user any more. */
  always?: true;
}

const explanations: Record<Permission | 'camera', Explanation> = {
  camera: { title: '摄像头权限未开启', content: '无法使用摄像头，前往“设置 >”中打开摄像头权限。' },
  contacts: {
    title: '通讯录权限未开启',
    content: '无法获取通讯录，前往“设置 >”中打开通讯录权限。',
    always: true,
  },
  calendar: {
    title: '日历权限未开启',
    content: '无法添加到日历，前往“设置 >”中打开日历权限。',
    reason: '需要日历权限',
  },
  storage: { title: '存储权限未开启', content: '无法保存文件，前往“设置 >”中打开存储权限。' },
};

const channel = hostChannel('permissions');

/**
 * Tells the user what doesn't work without the permission, and offers the system's settings if the host app can open
 * them. `onReturn` is called when the user returns to the application, because they can also open the settings
 * themselves.
 */
export async function explainRefusal(
  name: Permission | 'camera',
  onReturn = () => {},
  abortSignal?: AbortSignal,
) {
  const { title, content } = explanations[name];
  const hasSettings = channel.supports('openSettings');
  const buttons = hasSettings ? { confirm: '前往设置', cancel: '我知道了' } : { confirm: '我知道了' };
  const isConfirmed = await showAlert({ title, content, ...buttons }, abortSignal);
  const stop = EventBus.on(
    'resumed',
    () => {
      stop();
      onReturn();
    },
    abortSignal,
  );
  if (isConfirmed && hasSettings) channel.tell('openSettings');
}

/**
 * Requests a permission if the user hasn't granted it yet. Returns whether it is granted. If the user has refused it, but
 * grants it in the system's settings, `onGranted` is called when they return. `abortSignal` closes the explanation.
 */
export async function requestPermission(
  name: Permission,
  onGranted?: () => void,
  abortSignal?: AbortSignal,
): Promise<boolean> {
  const { reason, always } = explanations[name];
  const request = () => channel.call('request', { name, reason }).catch(() => 'denied');
  const answer = await request();
  if (answer === 'granted') return true;
  const onReturn = async () => {
    if (onGranted && (await request()) === 'granted') onGranted();
  };
  if (always || answer === 'permanentlyDenied') void explainRefusal(name, onReturn, abortSignal);
  return false;
}
