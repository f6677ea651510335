import { installPackages, run } from './setup.mjs';

const dev = process.argv.includes('--dev');
installPackages();
if (!dev) run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']);
run('node', ['--import', 'tsx', 'service/main.ts', ...(dev ? ['--dev'] : [])]);
