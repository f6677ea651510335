import { afterEach, expect, test, vi } from 'vitest';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { hostChannel } from '../host/channels';
import { executeInBackground } from './backgroundExecution';

afterEach(() => clock.use());

test('requests background execution again if the host app was not ready, and ends it with the meeting', async () => {
  const time = new TestTime();
  const meeting = new AbortController();
  const call = vi.spyOn(hostChannel('backgroundExecution'), 'call');
  call.mockRejectedValueOnce(new Error('the service has not started yet'));
  const methods = () => call.mock.calls.map(([method]) => method);
  void executeInBackground(meeting.signal);
  await time.advance(999);
  expect(methods()).toEqual(['initialize']);
  await time.advance(1);
  expect(methods()).toEqual(['initialize', 'initialize', 'enableBackgroundExecution']);
  meeting.abort();
  expect(methods().pop()).toBe('disableBackgroundExecution');
});
