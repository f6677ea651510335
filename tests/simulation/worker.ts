import { setMaxListeners } from 'node:events';
import { writeFileSync } from 'node:fs';
import { parseVariants } from '../../service/variants';
import { bundle, load } from './bundle';
import { kindOf } from './errorKinds';
import type { SimulationLog } from './SimulationLog';
import { simulate } from './simulate';
import { neverHappened } from './WeightedTable';

/*
 * Plays one life after the other, as `run.ts` tells it, and leaves the stories of those that went wrong in a folder.
 * `--short` leaves out of them what they don't need to go wrong, `--tell` leaves those of all lives, with `--calm`
 * nothing has moods, and with `--variants=` the service does otherwise only what is named there.
 */

export interface Result {
  seed: number;
  wrongs: string[];
  idle: string[];
}

const [folder, ...options] = process.argv.slice(2);
const [, named] = options.find((option) => option.startsWith('--variants='))?.split('=') ?? [];
const chosen = named === undefined ? undefined : parseVariants(named);
const open = load(await bundle());
/** What failed, and nobody waited for. */
const strays: unknown[] = [];
process.on('unhandledRejection', (error) => strays.push(error));
setMaxListeners(0);

async function play(seed: number, without?: ReadonlySet<string>) {
  const log = await simulate(seed, open, options.includes('--calm'), without, chosen);
  for (const error of strays.splice(0)) log.error(`nobody caught ${error}`);
  return log;
}

/** Leaves out smaller and smaller parts, as long as the life goes wrong in the same way. */
async function shorten(seed: number, whole: SimulationLog): Promise<SimulationLog> {
  const kinds = new Set(whole.errors.map(kindOf));
  const without = new Set<string>();
  let needed = whole.happened;
  let log = whole;
  for (let size = Math.ceil(needed.length / 2); size; size = size > 1 ? Math.ceil(size / 2) : 0) {
    for (let at = 0; at < needed.length; ) {
      const part = needed.slice(at, at + size);
      const shorter = await play(seed, new Set([...without, ...part]));
      if (shorter.errors.some((wrong) => kinds.has(kindOf(wrong)))) {
        for (const name of part) without.add(name);
        needed = needed.filter((name) => !without.has(name));
        log = shorter;
      } else at += size;
    }
  }
  return log;
}

process.on('message', async (seed: number) => {
  let log = await play(seed);
  if (log.errors.length && options.includes('--short')) log = await shorten(seed, log);
  if (log.errors.length || options.includes('--tell'))
    writeFileSync(`${folder}/${seed}.log`, `${log.lines.join('\n')}\n`);
  process.send!({ seed, wrongs: log.errors, idle: [...neverHappened] } satisfies Result);
});
process.send!('ready');
