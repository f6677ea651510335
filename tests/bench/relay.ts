import { startService } from '../../service/Service';
import { startThread } from '../../service/sfu/relay/startThread';
import { Person } from '../../service/testing';
import type { Figure } from './run';

const load = { rate: 10_000, size: 1200, seconds: 10 };

/** What the relay loses of a heavy stream while the service answers requests as fast as it can. */
export async function bench(): Promise<Figure[]> {
  const service = await startService();
  const zhang = await Person.signIn(service, 1);
  await zhang.join('10000001');
  const sender = startThread(new URL('../support/packetSender.ts', import.meta.url), {
    ...load,
    address: await zhang.mediaAddress(),
  });
  let result: { sent: number; arrived: number } | undefined;
  sender.on('message', (message) => {
    result = message;
  });
  let requests = 0;
  const askOn = async () => {
    for (; !result; requests++) await zhang.members();
  };
  await Promise.all(Array.from({ length: 8 }, askOn));
  await service.close();
  const { sent, arrived } = result!;
  const lost = `${sent - arrived} of ${sent} packets`;
  return [
    { name: `lost at ${load.rate} a second, with ${requests} requests answered meanwhile`, value: lost },
  ];
}
