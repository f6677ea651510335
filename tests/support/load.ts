import { tsImport } from 'tsx/esm/api';

const loaded = new Map<string, Promise<unknown>>();

/** Loads a module of the service once, apart from the configuration of the tests, which would bundle it. */
export function load<Module>(path: string): Promise<Module> {
  const module = loaded.get(path) ?? tsImport(path, import.meta.url);
  loaded.set(path, module);
  return module as Promise<Module>;
}
