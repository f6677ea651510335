import { afterEach, expect, test, vi } from 'vitest';
import { AppConfig } from '../core/AppConfig';
import { webSocketManager } from './push/WebSocketManager';
import { aMeeting } from './testing';

afterEach(() => vi.unstubAllGlobals());

test.each([
  [3, 0],
  [1, 1],
])('who waits goes in when the push channel returns, if let in meanwhile: %i', async (mem_type, entries) => {
  AppConfig.api = 'http://localhost';
  const data = [{ uuid: 'U', memlist: [{ memid: 'self', mem_type }] }];
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ result: 0, data })));
  const enter = vi.fn();
  const meeting = aMeeting({ join_param: { join_type: 2, zone_url: 'Z' } }, { enter });
  meeting.start();
  webSocketManager.events.emit('connected');
  await new Promise<void>((done) => {
    meeting.signal.addEventListener('abort', () => done());
    meeting.inbox.run(async () => done());
  });
  expect(enter).toHaveBeenCalledTimes(entries);
  if (entries) expect(enter.mock.calls[0]![0].join_param).toMatchObject({ join_type: 0, zone_url: 'Z' });
  meeting.leaveMeeting();
});
