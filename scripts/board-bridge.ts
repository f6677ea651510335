import { fileURLToPath } from 'node:url';
import { build, type Plugin, type Rolldown } from 'vite';

const input = fileURLToPath(new URL('../src/screens/meeting/whiteboard/bridge.ts', import.meta.url));

/** Bundles the script that connects the application with the whiteboard page, as a classic script. */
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

/** Adds this script to the build. Its name has no hash, because the whiteboard page refers to it. */
export const boardBridge: Plugin = {
  name: 'board-bridge',
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'board-bridge.js', source: await bundleBridge() });
  },
};
