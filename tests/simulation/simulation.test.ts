import { execFile } from 'node:child_process';
import { expect, test } from 'vitest';

const COUNT = 160;

test('clients recover from all faults in simulated meetings', async () => {
  const output = await new Promise<string>((done) => {
    execFile('node', ['--import', 'tsx', 'tests/simulation/run.ts', '1', String(COUNT)], (_, stdout) =>
      done(stdout),
    );
  });
  expect(output).toBe(`${COUNT} of ${COUNT} simulated meetings passed\n`);
});
