import { execFile } from 'node:child_process';
import { expect, test } from 'vitest';

const COUNT = 160;

test('users live in a meeting, and whatever happens meanwhile, all is well in the end', async () => {
  const told = await new Promise<string>((done) => {
    execFile('node', ['--import', 'tsx', 'tests/simulation/run.ts', '1', String(COUNT)], (_, said) =>
      done(said),
    );
  });
  expect(told).toBe(`${COUNT} of ${COUNT} simulated meetings passed\n`);
});
