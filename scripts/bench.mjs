import { installBrowser, installPackages, run } from './setup.mjs';

installPackages();
installBrowser();
run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']);
run('node', ['--import', 'tsx', 'tests/bench/run.ts', ...process.argv.slice(2)]);
