import { installPackages, run } from './setup.mjs';

const dev = process.argv.includes('--dev');
installPackages();
if (!dev) run('npx vite build --logLevel warn');
run('node', ['--import', 'tsx', 'service/main.ts', ...(dev ? ['--dev'] : [])]);
