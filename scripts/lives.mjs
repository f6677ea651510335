import { installPackages, run } from './setup.mjs';

installPackages();
run('node', ['--import', 'tsx', 'tests/lives/run.ts', ...process.argv.slice(2)]);
