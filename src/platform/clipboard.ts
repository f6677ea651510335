/** The text on the device's clipboard; nothing where it may not be read. It can be read only in front. */
export async function readClipboard(): Promise<string> {
  if (!document.hasFocus()) {
    await new Promise((focused) => window.addEventListener('focus', focused, { once: true }));
  }
  return navigator.clipboard?.readText().catch(() => '') ?? '';
}

/** Answers whether it worked. */
export const saveClipboardContent = async (text: string): Promise<boolean> =>
  navigator.clipboard?.writeText(text).then(
    () => true,
    () => false,
  ) ?? false;
