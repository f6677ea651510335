import { hasHost } from '../host/channels';

/** A plain browser asks people whether it may, and they would not know why: there it is read once they allowed it. */
async function mayRead(): Promise<boolean> {
  if (hasHost) return true;
  const name = 'clipboard-read' as PermissionName;
  const permission = await navigator.permissions?.query({ name }).catch(() => undefined);
  return permission?.state === 'granted';
}

/** The text on the device's clipboard; nothing where it may not be read. It can be read only in front. */
export async function readClipboard(): Promise<string> {
  if (!document.hasFocus()) {
    await new Promise((focused) => window.addEventListener('focus', focused, { once: true }));
  }
  if (!(await mayRead())) return '';
  return navigator.clipboard?.readText().catch(() => '') ?? '';
}

/** Answers whether it worked. */
export const saveClipboardContent = async (text: string): Promise<boolean> =>
  navigator.clipboard?.writeText(text).then(
    () => true,
    () => false,
  ) ?? false;
