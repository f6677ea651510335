import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

// Vite needs this feature, and Node.js has it from 20.19 and 22.12 on.
if (!process.features.require_module) {
  console.error(`Node.js 20.19, 22.12 or newer is needed, and this is ${process.version}.`);
  process.exit(1);
}

const isNewer = (a, b) => !existsSync(b) || statSync(a).mtimeMs > statSync(b).mtimeMs;

/** Runs a program with `args`, or a command line in a shell. On Windows, npm and npx need a shell. */
export function run(command, args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: !args });
  if (status !== 0) process.exit(status ?? 1);
}

/** Installs the npm packages if they are missing, or if package-lock.json has changed. */
export function installPackages() {
  if (!isNewer('package-lock.json', 'node_modules/.package-lock.json')) return;
  console.log('Installing packages ...');
  run('npm ci --include=dev --no-audit --no-fund --loglevel=error');
}

const isInstalled = (command) => spawnSync('which', [command]).status === 0;
const hasFont = () => spawnSync('fc-list', [':lang=zh-cn'], { encoding: 'utf8' }).stdout?.trim();

/**
 * Installs Chromium and a Chinese font for the tests. The tests run much faster in Chromium's headless shell. Firefox is
 * installed with them, but isn't needed: the test that uses it is skipped otherwise.
 */
export function installBrowser() {
  const browsers = ['chromium-headless-shell', 'chromium'];
  const hasBrowser = browsers.some(isInstalled);
  if (process.env.CHROMIUM || (hasBrowser && hasFont())) return;
  const packages = [...browsers, 'firefox-esr', 'fonts-noto-cjk'];
  if (process.getuid?.() === 0 && isInstalled('apt-get')) {
    console.log('Installing Chromium and a Chinese font ...');
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    execFileSync('apt-get', ['update', '-qq'], options);
    execFileSync('apt-get', ['install', '-y', '-qq', ...packages], options);
  } else if (!hasBrowser) {
    console.error(
      `The tests need Chromium. Set CHROMIUM to its path, or run: sudo apt-get install ${packages.join(' ')}`,
    );
    process.exit(1);
  }
}
