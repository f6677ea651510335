import { setMaxListeners } from 'node:events';
import { writeFileSync } from 'node:fs';
import { parseVariants } from '../../service/variants';
import { bundle, load } from './bundle';
import { errorKind } from './errorKinds';
import type { SimulationLog } from './SimulationLog';
import { simulate } from './simulate';
import { neverHappened } from './WeightedTable';

/*
 * Simulates the meetings whose seeds `run.ts` sends, one after the other, and writes the logs of the failed ones to a
 * folder.
 */

export interface Result {
  seed: number;
  errors: string[];
  /** The actions and faults that have not happened in this process yet. */
  neverHappened: string[];
}

const [folder, ...options] = process.argv.slice(2);
const [, variantNames] = options.find((option) => option.startsWith('--variants='))?.split('=') ?? [];
const variants = variantNames === undefined ? undefined : parseVariants(variantNames);
const [, minutes] = options.find((option) => option.startsWith('--minutes='))?.split('=') ?? [];
const isCalm = options.includes('--calm');
const open = load(await bundle());
const unhandledRejections: unknown[] = [];
process.on('unhandledRejection', (error) => unhandledRejections.push(error));
setMaxListeners(0);

async function run(seed: number, excluded?: ReadonlySet<string>) {
  const log = await simulate(seed, open, { isCalm, excluded, variants, minutes: Number(minutes) });
  for (const error of unhandledRejections.splice(0)) log.error(`unhandled rejection: ${error}`);
  return log;
}

/**
 * Repeats a failed simulation without more and more of its actions and faults, as long as one of the errors remains.
 */
async function shorten(seed: number, failed: SimulationLog): Promise<SimulationLog> {
  const kinds = new Set(failed.errors.map(errorKind));
  const excluded = new Set<string>();
  let needed = failed.happened;
  let log = failed;
  for (let size = Math.ceil(needed.length / 2); size; size = size > 1 ? Math.ceil(size / 2) : 0) {
    for (let start = 0; start < needed.length; ) {
      const part = needed.slice(start, start + size);
      const shorter = await run(seed, new Set([...excluded, ...part]));
      if (shorter.errors.some((error) => kinds.has(errorKind(error)))) {
        for (const name of part) excluded.add(name);
        needed = needed.filter((name) => !excluded.has(name));
        log = shorter;
      } else start += size;
    }
  }
  return log;
}

process.on('message', async (seed: number) => {
  let log = await run(seed);
  if (log.errors.length && options.includes('--short')) log = await shorten(seed, log);
  if (log.errors.length || options.includes('--tell'))
    writeFileSync(`${folder}/${seed}.log`, `${log.lines.join('\n')}\n`);
  process.send!({
    seed,
    errors: log.errors,
    neverHappened: [...neverHappened],
  } satisfies Result);
});
process.send!('ready');
