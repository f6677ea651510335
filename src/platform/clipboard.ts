import { hostChannel } from '../host/channels';

/** Whether the browser can read the clipboard without asking the user, who wouldn't know why it asks. */
async function isGranted(): Promise<boolean> {
  const name = 'clipboard-read' as PermissionName;
  const permission = await navigator.permissions?.query({ name }).catch(() => undefined);
  return permission?.state === 'granted';
}

/** Browsers only read the clipboard while the page has the focus. */
async function getText(): Promise<string> {
  if (!document.hasFocus()) {
    await new Promise((resolve) => window.addEventListener('focus', resolve, { once: true }));
  }
  return (await isGranted()) ? navigator.clipboard.readText() : '';
}

const channel = hostChannel('clipboard', {
  getText,
  setText: (text) => navigator.clipboard.writeText(text),
});

/** Returns the text on the clipboard, or "" if it can't be read. */
export const readClipboard = () => channel.call('getText').catch(() => '');

/** Returns whether the text was copied. */
export const saveClipboardContent = (text: string): Promise<boolean> =>
  channel.call('setText', text).then(
    () => true,
    () => false,
  );
