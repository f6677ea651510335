import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { TestProject } from 'vitest/node';

const SOURCES = ['index.html', 'package-lock.json', 'public', 'scripts', 'src', 'vite.config.ts'];
const BUILDS = resolve('node_modules/.cache/tested');
const KEPT_FOR = 3 * 3600_000;

const filesOf = (path: string): string[] =>
  statSync(path).isDirectory()
    ? readdirSync(path)
        .sort()
        .flatMap((name) => filesOf(join(path, name)))
    : [path];

/**
 * The application as its sources are now. Every state of them has a folder of its own, so a run goes on with what it
 * began with while somebody edits, or tests beside it.
 */
function buildApplication(): string {
  const hash = createHash('sha1');
  for (const file of SOURCES.flatMap(filesOf)) {
    if (!/\.(test|testing)\.tsx?$/.test(file)) hash.update(file).update(readFileSync(file));
  }
  const place = join(BUILDS, hash.digest('hex'));
  if (existsSync(place)) return place;
  const draft = `${place}.${process.pid}`;
  // The manifest is for script.test.ts.
  const options = ['--outDir', draft, '--manifest', '--bypass-lock', '--logLevel', 'warn'];
  execFileSync('npx', ['vite', 'build', ...options], {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production' },
  });
  try {
    renameSync(draft, place);
  } catch (error) {
    if (!existsSync(place)) throw error;
    rmSync(draft, { recursive: true }); // another run was quicker
  }
  for (const name of readdirSync(BUILDS)) {
    const old = join(BUILDS, name);
    if (Date.now() - statSync(old).mtimeMs > KEPT_FOR) rmSync(old, { recursive: true, force: true });
  }
  return place;
}

export default function setup(project: TestProject) {
  const build = () => project.provide('application', buildApplication());
  build();
  project.onTestsRerun(build);
}

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the built application lies. */
    application: string;
  }
}
