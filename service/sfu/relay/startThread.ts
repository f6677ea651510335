import { Worker } from 'node:worker_threads';

/** Runs a TypeScript module in a worker thread. */
export function startThread(module: URL, workerData?: unknown) {
  const load = `import('tsx/esm/api').then(({ register }) => { register(); return import(${JSON.stringify(module.href)}); })`;
  return new Worker(load, { eval: true, workerData });
}
