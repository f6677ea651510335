import { hostChannel } from '../host/channels';

/** The application's share of the processor in percent, and memory in kilobytes. */
export interface Resource {
  cpuInUseByApp: number;
  memoryInUseByApp: number;
  allMemory: number;
}

type Memory = { usedJSHeapSize: number; jsHeapSizeLimit: number };

/** A browser tells no more than the memory of its scripts, and not every one does. */
const channel = hostChannel('resourceUsage', {
  getResourceUsage(): Resource {
    const { memory } = performance as Performance & { memory?: Memory };
    const { usedJSHeapSize = 0, jsHeapSizeLimit = 0 } = memory ?? {};
    return { cpuInUseByApp: 0, memoryInUseByApp: usedJSHeapSize / 1024, allMemory: jsHeapSizeLimit / 1024 };
  },
});

export const getResourceUsage = () => channel.call<Resource>('getResourceUsage');
