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

/** Windows and some services use other line breaks. */
const normalized = (text: string) => text.replace(/\r\n/g, '\n');
/** The text that this application has copied last. */
let ownText = '';

/** Returns the text on the clipboard, or "" if it can't be read. */
export const readClipboard = (): Promise<string> => channel.call('getText').catch(() => '');

/** Whether the user has copied the text in this application. */
export const isOwnCopy = (text: string) => normalized(text) === ownText;

/** Returns whether the text was copied. */
export async function saveClipboardContent(text: string): Promise<boolean> {
  try {
    await channel.call('setText', text);
    ownText = normalized(text);
    return true;
  } catch {
    return false;
  }
}
