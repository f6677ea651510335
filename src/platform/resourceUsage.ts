import { hostChannel } from '../host/channels';

type Memory = { usedJSHeapSize: number; jsHeapSizeLimit: number };

/** Browsers only report the memory of their scripts, and not all do. */
const channel = hostChannel('resourceUsage', {
  getResourceUsage() {
    const { memory } = performance as Performance & { memory?: Memory };
    const { usedJSHeapSize = 0, jsHeapSizeLimit = 0 } = memory ?? {};
    return { memoryInUseByApp: usedJSHeapSize / 1024, allMemory: jsHeapSizeLimit / 1024 };
  },
});

export const getResourceUsage = () => channel.call('getResourceUsage');
