import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { errorKind } from './errorKinds';
import type { Result } from './worker';

/*
 * Simulates many meetings in several processes, and prints a summary of the errors. README.md describes the arguments.
 */

const [firstSeed = 1, count = 100] = process.argv.slice(2).map(Number).filter(Number.isFinite);
const options = process.argv.slice(2).filter((word) => word.startsWith('--'));
/** Every action and every fault should happen at least once in this number of meetings. */
const MEETINGS_FOR_ALL_ACTIONS = 100;

const folder = `node_modules/.cache/simulation/${firstSeed}`;
rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });

const waitingSeeds = Array.from({ length: count }, (_, index) => firstSeed + index);
const errors = new Map(waitingSeeds.map((seed) => [seed, ['the simulation itself broke off']]));
let neverHappened: string[] | undefined;

/** The meetings during which a process has ended early. */
const interruptedSeeds = new Set<number>();

/** Lets one process simulate meetings until all are done. If it ends early, another one repeats its meeting once. */
async function runWorker(): Promise<void> {
  let seed: number | undefined;
  const worker = fork(fileURLToPath(new URL('./worker.ts', import.meta.url)), [folder, ...options]);
  worker.on('message', (result: Result | 'ready') => {
    if (result !== 'ready') {
      errors.set(result.seed, result.errors);
      neverHappened = (neverHappened ?? result.neverHappened).filter((name) =>
        result.neverHappened.includes(name),
      );
    }
    seed = waitingSeeds.shift();
    if (seed === undefined) worker.kill();
    else worker.send(seed);
  });
  const [code, signal] = await once(worker, 'exit');
  if (seed === undefined && signal === 'SIGTERM') return;
  console.error(`A process ended early (${signal ?? `exit code ${code}`}), meeting ${seed}`);
  if (seed === undefined) return;
  if (!interruptedSeeds.has(seed)) waitingSeeds.push(seed);
  interruptedSeeds.add(seed);
  await runWorker();
}
const workerCount = Math.min(count, Number(process.env.CORES) || availableParallelism());
await Promise.all(Array.from({ length: workerCount }, runWorker));

const seedsByKind = new Map<string, Set<number>>();
for (const [seed, texts] of errors)
  for (const kind of texts.map(errorKind))
    seedsByKind.set(kind, (seedsByKind.get(kind) ?? new Set()).add(seed));
for (const [kind, seeds] of [...seedsByKind].sort(([, one], [, other]) => other.size - one.size))
  console.log(`${String(seeds.size).padStart(4)}  ${kind}  (${[...seeds].slice(0, 4).join(', ')})`);
const passed = [...errors.values()].filter((texts) => !texts.length).length;
console.log(`${passed} of ${count} simulated meetings passed`);
if (passed < count) console.log(`Logs of the others: ${folder}/SEED.log`);
const shouldAllHappen = count >= MEETINGS_FOR_ALL_ACTIONS && !options.includes('--calm');
const missing = shouldAllHappen ? (neverHappened ?? []) : [];
if (missing.length) console.log(`Never happened: ${missing.join(', ')}`);
process.exit(passed < count || missing.length ? 1 : 0);
