import { fork } from 'node:child_process';
import { mkdirSync, rmSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { kindOf } from './errorKinds';
import type { Result } from './worker';

const [from = 1, count = 100] = process.argv.slice(2).map(Number).filter(Number.isFinite);
const options = process.argv.slice(2).filter((word) => word.startsWith('--'));
/** In so many lives everything happens that can. */
const MANY = 100;
const folder = `node_modules/.cache/simulation/${from}`;
rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });

const waiting = Array.from({ length: count }, (_, index) => from + index);
const wrongs = new Map(waiting.map((seed) => [seed, ['the simulation itself broke off']]));
/** What has done nothing in any of them. */
let idle: string[] | undefined;

/** Gives one player life after life. */
function keepPlaying(): Promise<void> {
  const player = fork(fileURLToPath(new URL('./worker.ts', import.meta.url)), [folder, ...options]);
  return new Promise((done) => {
    player.on('exit', () => done());
    player.on('message', (result: Result | 'ready') => {
      if (result !== 'ready') {
        wrongs.set(result.seed, result.wrongs);
        idle = idle?.filter((name) => result.idle.includes(name)) ?? result.idle;
      }
      const next = waiting.shift();
      if (next === undefined) player.kill();
      else player.send(next);
    });
  });
}
const players = Math.min(count, Number(process.env.CORES) || availableParallelism());
await Promise.all(Array.from({ length: players }, keepPlaying));

const kinds = new Map<string, Set<number>>();
for (const [seed, texts] of wrongs)
  for (const kind of texts.map(kindOf)) kinds.set(kind, (kinds.get(kind) ?? new Set()).add(seed));
for (const [kind, seeds] of [...kinds].sort(([, one], [, other]) => other.size - one.size))
  console.log(`${String(seeds.size).padStart(4)}  ${kind}  (${[...seeds].slice(0, 4).join(', ')})`);
const well = [...wrongs.values()].filter((texts) => !texts.length).length;
console.log(`${well} of ${count} simulated meetings passed`);
if (well < count) console.log(`Logs of the others: ${folder}/SEED.log`);
const neverHappened = count < MANY || options.includes('--calm') ? [] : (idle ?? []);
if (neverHappened.length) console.log(`Never happened: ${neverHappened.join(', ')}`);
process.exit(well < count || neverHappened.length ? 1 : 0);
