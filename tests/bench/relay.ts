import { startService } from '../../service/Service';
import { startThread } from '../../service/sfu/relay/startThread';
import { Person } from '../../service/testing';
import type { Figure } from './run';

const packetLoad = { rate: 10_000, size: 1200, seconds: 10 };

/** Measures how many packets the media relay loses while the service handles as many requests as it can. */
export async function bench(): Promise<Figure[]> {
  const service = await startService();
  const zhang = await Person.signIn(service, 1);
  await zhang.join('10000001');
  const sender = startThread(new URL('../support/packetSender.ts', import.meta.url), {
    ...packetLoad,
    address: await zhang.mediaAddress(),
  });
  let result: { sent: number; arrived: number } | undefined;
  sender.on('message', (message) => {
    result = message;
  });
  let requests = 0;
  const sendRequests = async () => {
    for (; !result; requests++) await zhang.members();
  };
  await Promise.all(Array.from({ length: 8 }, sendRequests));
  await service.close();
  const { sent, arrived } = result!;
  const lost = `${sent - arrived} of ${sent} packets`;
  return [
    { name: `loss at ${packetLoad.rate} packets per second, during ${requests} requests`, value: lost },
  ];
}
