import { installPackages, run } from './setup.mjs';

installPackages();
run('node', ['--import', 'tsx', 'tests/simulation/run.ts', ...process.argv.slice(2)]);
