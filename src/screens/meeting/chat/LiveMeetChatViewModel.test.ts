import { afterEach, expect, test, vi } from 'vitest';
import { AppConfig } from '../../../core/AppConfig';
import { TestTime } from '../../../core/TestTime';
import { LiveMeetChatViewModel } from './LiveMeetChatViewModel';

afterEach(() => vi.unstubAllGlobals());

test('counts a message as sent if the host app delivers it, even if the request failed', async () => {
  const time = new TestTime();
  AppConfig.api = 'http://localhost';
  vi.stubGlobal('fetch', async () => ({ status: 503, text: async () => '' }));
  const model = new LiveMeetChatViewModel(new AbortController().signal);
  model.initLiveChat({ memid: 'm3', meetingid: '9', username: '王五' });
  const sent = Promise.all(['各位好', '听得到吗'].map(model.sendMessage));
  await time.advance(1000);
  model.liveChatData(JSON.stringify({ frommemid: 'm3', content: '各位好' }));
  model.liveChatData(JSON.stringify({ frommemid: 'm4', content: '听得到吗' }));
  await time.advance(3000);
  expect(await sent).toEqual([true, false]);
  expect(model.messages.value).toHaveLength(2);
});

test('restores an unsent message only in the same webinar', () => {
  const openChat = (meetingid: string) => {
    const abortController = new AbortController();
    const model = new LiveMeetChatViewModel(abortController.signal);
    model.initLiveChat({ memid: 'm3', meetingid, username: '王五' });
    return { text: model.draft.text, close: () => abortController.abort() };
  };
  const first = openChat('9');
  first.text.value = '请问';
  first.close();
  const again = openChat('9');
  expect(again.text.value).toBe('请问');
  again.close();
  expect(openChat('10').text.value).toBe('');
});
