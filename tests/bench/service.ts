import { fork } from 'node:child_process';
import { once } from 'node:events';
import { Person } from '../../service/testing';
import type { Figure } from './run';

const memberCount = 1000;
const changeCount = 20;

/** Measures how long a push message takes to reach 1,000 connected members. */
export async function bench(): Promise<Figure[]> {
  const service = fork('service/main.ts', { env: { ...process.env, PORT: '0' }, stdio: 'pipe' });
  const [output] = await once(service.stdout!, 'data');
  const server = { url: /http:[^ ]+(?=\/)/.exec(output)![0] };

  const host = await Person.signIn(server, 1);
  await host.join('10000001');
  const started = performance.now();
  const others: Person[] = [];
  for (let first = 1; first < memberCount; first += 50) {
    const group = Array.from({ length: Math.min(50, memberCount - first) }, async (_, index) => {
      const person = await Person.signIn(server, ((first + index) % 11) + 2);
      await person.join('10000001', { username: `参会人${first + index}` });
      return person;
    });
    others.push(...(await Promise.all(group)));
  }
  const joined = performance.now() - started;
  await Promise.all(others.map((person) => person.pushed()));

  const delays: number[] = [];
  for (let change = 0; change < changeCount; change++) {
    const sent = performance.now();
    const arrivals = others.map(
      ({ socket }) =>
        new Promise((done) => socket.once('message', () => done(delays.push(performance.now() - sent)))),
    );
    await Promise.all([...arrivals, host.act('PUT settings', { is_lock: change % 2 })]);
  }
  delays.sort((a, b) => a - b);
  service.kill();
  return [
    { name: `joining, for each of ${memberCount} members`, value: `${(joined / memberCount).toFixed(1)} ms` },
    {
      name: 'a change of the settings reaches 99 %',
      value: `${delays[Math.floor(delays.length * 0.99)]!.toFixed(0)} ms`,
    },
  ];
}
