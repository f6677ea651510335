import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { installBrowser, installPackages, run } from './setup.mjs';

const report = 'node_modules/.cache/tests.json';

installPackages();
installBrowser();
run('npm run --silent check');
rmSync(report, { force: true });
const { status } = spawnSync(
  'node',
  [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...process.argv.slice(2),
  ],
  { stdio: 'inherit' },
);
const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
/** Test files with an error outside a test, for example while they were loaded. */
const brokenFiles = testResults.filter(({ message }) => message);
console.log(`${numPassedTests} passed, ${numFailedTests + brokenFiles.length} failed`);
process.exit(status ?? 1);
