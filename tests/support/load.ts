import { tsImport } from 'tsx/esm/api';

const loaded = new Map<string, Promise<unknown>>();

/** Imports a module of the service at run time. A normal import would bundle it into the configuration of the tests. */
export function load<Module>(path: string): Promise<Module> {
  const module = loaded.get(path) ?? tsImport(path, import.meta.url);
  loaded.set(path, module);
  return module as Promise<Module>;
}
