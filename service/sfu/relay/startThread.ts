import { Worker } from 'node:worker_threads';

/** Runs a TypeScript module on a thread of its own. */
export function startThread(module: URL, workerData?: unknown) {
  const load = `import('tsx/esm/api').then(({ register }) => { register(); return import(${JSON.stringify(module.href)}); })`;
  return new Worker(load, { eval: true, workerData });
}
