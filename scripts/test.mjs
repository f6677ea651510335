import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { installBrowser, installPackages, run } from './setup.mjs';

const report = 'node_modules/.cache/tests.json';

installPackages();
installBrowser();
run('npm', ['run', '--silent', 'check']);
rmSync(report, { force: true });
const { status } = spawnSync(
  'npx',
  [
    'vitest',
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...process.argv.slice(2),
  ],
  { stdio: 'inherit' },
);
const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
/** Files with an error of their own: they could not be loaded, or prepare their tests. */
const broken = testResults.filter(({ message }) => message);
console.log(`${numPassedTests} passed, ${numFailedTests + broken.length} failed`);
process.exit(status ?? 1);
