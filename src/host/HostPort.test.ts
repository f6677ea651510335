import { expect, test, vi } from 'vitest';
import { hostChannel } from './channels';
import { HostPort, type MessagePortLike } from './HostPort';

/** A host app that records the application's messages in `sent`. `receive` passes a message to the application. */
function createHost() {
  const sent: unknown[] = [];
  const port: MessagePortLike = { postMessage: (text) => sent.push(JSON.parse(text)), onmessage: null };
  const events: unknown[] = [];
  const application = new HostPort(port, {
    call: async (method, args) => {
      if (method === 'fail') throw new Error('no such meeting');
      return args;
    },
    event: (...event) => events.push(event),
  });
  return {
    application,
    sent,
    events,
    receive: (message: unknown) => port.onmessage?.({ data: message as string }),
  };
}

test('matches responses with calls in both directions', async () => {
  const { application, sent, receive } = createHost();
  const device = application.call('application', 'checkDevice');
  const refused = application.call('application', 'joinmeeting', '{}');
  receive('{"id":2,"error":{"code":"busy","message":"in a meeting"}}');
  receive('{"id":1,"result":2,"error":null}');
  receive('{"id":1,"result":0}');
  expect(await device).toBe(2);
  const captcha = application.call('captcha', 'show');
  receive('{"id":3}');
  expect(await captcha).toBeNull();
  await expect(refused).rejects.toMatchObject({ code: 'busy', message: 'in a meeting' });

  sent.length = 0;
  receive('{"id":1,"channel":"application","method":"echo","arguments":{"confid":"1"}}');
  receive('{"id":2,"channel":"application","method":"fail"}');
  await expect
    .poll(() => sent)
    .toEqual([
      { id: 1, result: { confid: '1' } },
      { id: 2, error: { code: 'error', message: 'no such meeting' } },
    ]);
});

test('ignores invalid messages', () => {
  const { receive, events } = createHost();
  for (const broken of ['{"id":', 'null', '7', '"text"', '{}']) receive(broken);
  receive('{"channel":"fileLog","event":"full","value":3}');
  expect(events).toEqual([['fileLog', 'full', 3]]);
});

test('accepts a response that arrives before postMessage has returned', async () => {
  const port: MessagePortLike = {
    postMessage: (text) => port.onmessage?.({ data: JSON.stringify({ id: JSON.parse(text).id, result: 2 }) }),
    onmessage: null,
  };
  const application = new HostPort(port, { call: async () => {}, event: () => {} });
  expect(await application.call('application', 'checkDevice')).toBe(2);
});

test('a listener also gets the events that have arrived before, such as the link that started the application', () => {
  const channel = hostChannel('application');
  channel.emit('link', 'tarsel://join');
  const heard = vi.fn();
  channel.on('link', heard);
  expect(heard).toHaveBeenCalledWith('tarsel://join');
});
