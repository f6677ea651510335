import { tsImport } from 'tsx/esm/api';

/** Loads a module of the service apart from the configuration of the tests, which would bundle it. */
export const load = <Module>(path: string): Promise<Module> => tsImport(path, import.meta.url);
