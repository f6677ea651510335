import { expect, test, vi } from 'vitest';
import { hostChannel } from '../host/channels';
import { isOwnCopy, readClipboard, saveClipboardContent } from './clipboard';

test('recognises a text that the application itself has copied, also with other line breaks', async () => {
  let copied = '';
  vi.spyOn(hostChannel('clipboard'), 'call').mockImplementation(async (_, text?: string) => {
    if (text !== undefined) copied = text.replace(/\n/g, '\r\n');
    return copied;
  });
  await saveClipboardContent('邀请您参加会议\n会议号码：1000-0001');
  expect(isOwnCopy(await readClipboard())).toBe(true);
  expect(isOwnCopy('别的文字')).toBe(false);
});
