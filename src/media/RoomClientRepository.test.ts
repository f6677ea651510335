import { expect, test } from 'vitest';
import { signallingUrl } from './RoomClientRepository';

const params = { roomId: 'r', peerId: 'p', requestType: 'join', wssUrl: 'wss://sfu' } as const;

test.each([
  [{ confType: 2 }, 'wss://sfu/?roomId=r&peerId=p&request_type=join&conf_type=2'],
  [
    { requestType: 'create', capacity: 300 } as const,
    'wss://sfu/?roomId=r&peerId=p&request_type=create&capacity=300',
  ],
  [{ peerId: 'p&roomId=x' }, 'wss://sfu/?roomId=r&peerId=p%26roomId%3Dx&request_type=join'],
])('builds the signalling URL for %j', (more, url) => {
  expect(signallingUrl({ ...params, ...more })).toBe(url);
});
