import { fileURLToPath } from 'node:url';
import { compileFunction } from 'node:vm';
import { build, type Rolldown } from 'vite';
import type { Browser } from './Browser';
import './fixListenerLeak';

type Application = typeof import('./application');
type Globals = ReturnType<Browser['globals']>;

const GLOBALS: (keyof Globals)[] = [
  'fetch',
  'window',
  'location',
  'localStorage',
  'navigator',
  'WebSocket',
  'RTCPeerConnection',
  'MediaStream',
  'Audio',
];

/** Builds the application without its pages, and returns the code. */
export async function bundle(): Promise<string> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      minify: false,
      lib: { entry: fileURLToPath(new URL('./application.ts', import.meta.url)), formats: ['cjs'] },
    },
  })) as [Rolldown.RolldownOutput];
  return output[0].code;
}

/** Returns a function that runs the code in a simulated browser, each time as a separate application. */
export function load(code: string): (browser: Globals) => Application {
  const run = compileFunction(code, ['exports', ...GLOBALS], { filename: 'application.js' });
  return (browser) => {
    const application = {} as Application;
    run(application, ...GLOBALS.map((name) => browser[name]));
    return application;
  };
}
