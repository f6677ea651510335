import { hostChannel } from '../host/channels';
import type { Permission } from '../host/protocol';
import { showAlert } from '../ui/above/alerts';

interface Words {
  title: string;
  content: string;
  /** Told to people while they are asked. */
  reason?: string;
  /** Whoever refuses just now reads this too, not only whom the device no longer asks. */
  always?: true;
}

const words: Record<Permission | 'camera', Words> = {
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

/** Tells who refused what doesn't work now, with the way to the system's settings where there is one. */
export async function explainRefusal(name: Permission | 'camera') {
  const { title, content } = words[name];
  const buttons = channel.answers('openSettings')
    ? { confirm: '前往设置', cancel: '我知道了' }
    : { confirm: '我知道了' };
  if (await showAlert({ title, content, ...buttons })) channel.tell('openSettings');
}

/** Asks people for a permission that they haven't given yet. Answers whether they have now. */
export async function requestPermission(name: Permission): Promise<boolean> {
  const { reason, always } = words[name];
  const answer = await channel.call('request', { name, reason }).catch(() => 'denied');
  if (answer === 'granted') return true;
  if (always || answer === 'permanentlyDenied') void explainRefusal(name);
  return false;
}
