import { EventBus } from './EventBus';
import { lazily } from './lazily';

/** The last characters of each script, added by the build. */
const END = '//.';

/**
 * Loads a script into the browser's cache. Returns whether it is complete, because a server or a proxy may send a part
 * of it, or an error page, with status 200.
 */
async function fetchIntoCache(url: string, cache: RequestCache): Promise<boolean> {
  const response = await fetch(url, { cache });
  return (await response.text()).endsWith(END);
}

/** An incomplete response may be in the cache, so the second attempt bypasses it. */
async function fetchScript(url: string) {
  if (!(await fetchIntoCache(url, 'default')) && !(await fetchIntoCache(url, 'reload')))
    throw new Error(`${url} is missing`);
}

/** The scripts by URL. Those in `index.html` are loaded already. */
const scripts = new Map<string | null, () => Promise<void>>();
for (const script of document.querySelectorAll('script[src]'))
  scripts.set(script.getAttribute('src'), async () => {});

function loadScript(url: string): Promise<void> {
  const load = scripts.get(url) ?? lazily(() => fetchScript(url));
  scripts.set(url, load);
  return load();
}

/**
 * Replaces every `import()` in the build. `needed` are the files that the module needs.
 *
 * If an `import()` fails, older web views don't repeat it until the page reloads. They do repeat a `fetch`. So all
 * files are fetched first, and imported from the browser's cache.
 */
export async function importFetched<T>(run: () => Promise<T>, needed: string[] = []): Promise<T> {
  try {
    await Promise.all(needed.map((file) => loadScript(import.meta.env.BASE_URL + file)));
    return await run();
  } catch (error) {
    EventBus.emit('codeMissing');
    throw error;
  }
}
