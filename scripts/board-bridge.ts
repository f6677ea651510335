import { fileURLToPath } from 'node:url';
import { build, type Plugin, type Rolldown } from 'vite';

const input = fileURLToPath(new URL('../src/screens/meeting/whiteboard/bridge.ts', import.meta.url));

/** The script between the application and the service's whiteboard page, as a plain one. */
export async function bundleBridge(): Promise<string> {
  const bundle = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'chrome90',
      rolldownOptions: { input, output: { format: 'iife' } },
    },
  });
  return (bundle as Rolldown.RolldownOutput).output[0].code;
}

/** Lays it beside the application, under a name that stays. */
export const boardBridge: Plugin = {
  name: 'board-bridge',
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'board-bridge.js', source: await bundleBridge() });
  },
};
