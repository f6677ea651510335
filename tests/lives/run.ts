import { type ChildProcess, fork } from 'node:child_process';
import { setMaxListeners } from 'node:events';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { sampleWorld } from '../../service/sample';
import { bundle, load } from './bundle';
import { live } from './life';
import type { World } from './Person';

/*
 * npm run lives -- FROM COUNT: plays so many lives from this seed on, and tells what went wrong in how many. `--short`
 * leaves out of each story all that it doesn't need to go wrong.
 */

const STORIES = 'node_modules/.cache/lives';

interface Result {
  seed: number;
  wrongs: string[];
}

const NAMES = [...sampleWorld().users.values()].map(({ username }) => username).join('|');
/** The same for whomever it concerns. */
const kindOf = (wrong: string) =>
  wrong.replace(new RegExp(`(${NAMES})二?\\d*`, 'g'), 'N').replace(/\b[0-9a-f]{4}\b/g, 'X');

/** What failed, and nobody waited for. */
const strays: unknown[] = [];

async function play(seed: number, open: World['open'], without?: ReadonlySet<string>) {
  const story = await live(seed, open, without);
  for (const error of strays.splice(0)) story.wrong(`nobody caught ${error}`);
  return story;
}

/** Leaves out, in smaller and smaller parts, what the life doesn't need to go wrong in the same way. */
async function shorten(seed: number, open: World['open']) {
  const first = await play(seed, open);
  const kinds = new Set(first.wrongs.map(kindOf));
  let needed = first.happened;
  let story = first;
  const without = new Set<string>();
  for (let size = Math.ceil(needed.length / 2); size; size = size > 1 ? Math.ceil(size / 2) : 0) {
    for (let at = 0; at < needed.length; ) {
      const part = needed.slice(at, at + size);
      const shorter = await play(seed, open, new Set([...without, ...part]));
      if (shorter.wrongs.some((wrong) => kinds.has(kindOf(wrong)))) {
        for (const name of part) without.add(name);
        needed = needed.filter((name) => !without.has(name));
        story = shorter;
      } else at += size;
    }
  }
  return story;
}

async function work(isShort: boolean) {
  setMaxListeners(0);
  const open = load(await bundle());
  process.on('message', async (seed: number) => {
    let story = await play(seed, open);
    if (isShort && story.wrongs.length) story = await shorten(seed, open);
    if (story.wrongs.length) writeFileSync(`${STORIES}/${seed}.log`, story.lines.join('\n'));
    process.send!({ seed, wrongs: story.wrongs } satisfies Result);
  });
  process.on('unhandledRejection', (error) => strays.push(error));
  process.send!('ready');
}

async function lead() {
  const [from = 1, count = 100] = process.argv.slice(2).map(Number).filter(Number.isFinite);
  rmSync(STORIES, { recursive: true, force: true });
  mkdirSync(STORIES, { recursive: true });
  let next = from;
  const results: Result[] = [];
  const give = (worker: ChildProcess) => (next < from + count ? worker.send(next++) : worker.kill());
  const workers = Array.from({ length: Math.min(count, availableParallelism()) }, () => {
    const worker = fork(fileURLToPath(import.meta.url), [...process.argv.slice(2), '--work']);
    return new Promise<void>((done) => {
      worker.on('exit', () => done());
      worker.on('message', (result: Result | 'ready') => {
        if (result !== 'ready') results.push(result);
        give(worker);
      });
    });
  });
  await Promise.all(workers);
  const kinds = new Map<string, Set<number>>();
  for (const { seed, wrongs } of results)
    for (const kind of wrongs.map(kindOf)) kinds.set(kind, (kinds.get(kind) ?? new Set()).add(seed));
  for (const [kind, seeds] of [...kinds].sort(([, a], [, b]) => b.size - a.size))
    console.log(`${String(seeds.size).padStart(4)}  ${kind}  (${[...seeds].slice(0, 4).join(', ')})`);
  const well = results.filter(({ wrongs }) => !wrongs.length).length;
  console.log(`${well} of ${count} lives went well`);
  if (well < count) console.log(`Their stories: ${STORIES}/SEED.log`);
  process.exit(well < count ? 1 : 0);
}

await (process.argv.includes('--work') ? work(process.argv.includes('--short')) : lead());
