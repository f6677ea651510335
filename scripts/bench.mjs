import { installBrowser, installPackages, run } from './setup.mjs';

installPackages();
installBrowser();
run('npx vite build --logLevel warn');
run('node', ['--import', 'tsx', 'tests/bench/run.ts', ...process.argv.slice(2)]);
