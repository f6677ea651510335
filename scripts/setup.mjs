import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, statSync } from 'node:fs';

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
const isDebian = () =>
  existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));

/**
 * Installs Chromium for the tests. As root on Debian, it installs Debian's packages, also a Chinese font and Firefox.
 * Otherwise it downloads Playwright's build. Both have the headless shell, which is much faster. The test that uses
 * Firefox is skipped without it.
 */
export function installBrowser() {
  const browsers = ['chromium-headless-shell', 'chromium'];
  const hasBrowser = browsers.some(isInstalled);
  if (process.env.CHROMIUM || (hasBrowser && hasFont())) return;
  const isRoot = process.getuid?.() === 0;
  if (isRoot && isDebian()) {
    console.log('Installing Chromium and a Chinese font ...');
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    execFileSync('apt-get', ['update', '-qq'], options);
    execFileSync('apt-get', ['install', '-y', '-qq', ...browsers, 'firefox-esr', 'fonts-noto-cjk'], options);
  } else if (!hasBrowser) {
    run(`npx playwright-core install --only-shell ${isRoot ? '--with-deps ' : ''}chromium`);
  }
}
