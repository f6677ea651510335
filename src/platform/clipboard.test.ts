import { expect, test, vi } from 'vitest';
import { hostChannel } from '../host/channels';
import { readClipboard, saveClipboardContent } from './clipboard';

test('ignores a text that the application itself has copied, also with other line breaks', async () => {
  let copied = '';
  vi.spyOn(hostChannel('clipboard'), 'call').mockImplementation(async (_, text?: string) => {
    if (text !== undefined) copied = text.replace(/\n/g, '\r\n');
    return copied;
  });
  await saveClipboardContent('邀请您参加会议\n会议号码：1000-0001');
  expect(await readClipboard()).toBe('');
  copied = '别的文字';
  expect(await readClipboard()).toBe('别的文字');
});
