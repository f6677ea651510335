import { hostChannel } from '../host/channels';

/** A plain browser asks people whether it may, and they would not know why: there it is read once they allowed it. */
async function mayRead(): Promise<boolean> {
  const name = 'clipboard-read' as PermissionName;
  const permission = await navigator.permissions?.query({ name }).catch(() => undefined);
  return permission?.state === 'granted';
}

/** A browser reads only in front. */
async function getText(): Promise<string> {
  if (!document.hasFocus()) {
    await new Promise((focused) => window.addEventListener('focus', focused, { once: true }));
  }
  return (await mayRead()) ? navigator.clipboard.readText() : '';
}

const channel = hostChannel('clipboard', {
  getText,
  setText: (text) => navigator.clipboard.writeText(text),
});

/** The text on the device's clipboard; nothing where it may not be read. */
export const readClipboard = () => channel.call('getText').catch(() => '');

/** Answers whether it worked. */
export const saveClipboardContent = (text: string): Promise<boolean> =>
  channel.call('setText', text).then(
    () => true,
    () => false,
  );
