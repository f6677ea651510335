import { build, type Plugin, type Rolldown } from 'vite';

/** Under this name it lies beside the application. */
export const BRIDGE = 'board-bridge.js';
const source = new URL('../src/screens/meeting/whiteboard/bridge.ts', import.meta.url).pathname;

/** The script between the application and the service's whiteboard page, as a plain one. */
export async function bundleBridge(): Promise<string> {
  const bundle = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'chrome90',
      rolldownOptions: { input: source, output: { format: 'iife' } },
    },
  });
  return (bundle as Rolldown.RolldownOutput).output[0].code;
}

export const boardBridge: Plugin = {
  name: 'board-bridge',
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: BRIDGE, source: await bundleBridge() });
  },
};
