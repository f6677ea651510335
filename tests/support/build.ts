import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { TestProject } from 'vitest/node';

const SOURCES = ['index.html', 'package-lock.json', 'public', 'scripts', 'src', 'vite.config.ts'];
const BUILDS = resolve('node_modules/.cache/tested');
const MAX_BUILD_AGE_MS = 3 * 3600_000;

const filesOf = (path: string): string[] =>
  statSync(path).isDirectory()
    ? readdirSync(path)
        .sort()
        .flatMap((name) => filesOf(join(path, name)))
    : [path];

/**
 * Builds the application and returns the folder. Its name is the hash of the sources, so that a test run isn't
 * disturbed when they are edited, or when another run builds.
 */
function buildApplication(): string {
  const hash = createHash('sha1');
  for (const file of SOURCES.flatMap(filesOf)) {
    if (!/\.(test|testing)\.tsx?$/.test(file)) hash.update(file).update(readFileSync(file));
  }
  const folder = join(BUILDS, hash.digest('hex'));
  if (existsSync(folder)) return folder;
  const draft = `${folder}.${process.pid}`;
  // script.test.ts needs the manifest
  const options = ['--outDir', draft, '--manifest', '--bypass-lock', '--logLevel', 'warn'];
  execFileSync('node', ['node_modules/vite/bin/vite.js', 'build', ...options], {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production' },
  });
  try {
    renameSync(draft, folder);
  } catch (error) {
    if (!existsSync(folder)) throw error;
    rmSync(draft, { recursive: true }); // another run has just built the same
  }
  for (const name of readdirSync(BUILDS)) {
    const old = join(BUILDS, name);
    if (Date.now() - statSync(old).mtimeMs > MAX_BUILD_AGE_MS) rmSync(old, { recursive: true, force: true });
  }
  return folder;
}

export default function setup(project: TestProject) {
  const build = () => project.provide('application', buildApplication());
  build();
  project.onTestsRerun(build);
}

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built application. */
    application: string;
  }
}
