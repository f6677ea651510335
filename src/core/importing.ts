import { EventBus } from './EventBus';
import { lazily } from './lazily';

/** With this the build ends each script. */
const END = '//.';

/**
 * Fetches a script into the browser's cache. Answers whether all of it has come: a server or something before it may send
 * half of it or a page instead, also with the status 200.
 */
async function hasFetched(address: string, cache: RequestCache): Promise<boolean> {
  const reply = await fetch(address, { cache });
  return (await reply.text()).endsWith(END);
}

/** Something else may lie in the cache since an earlier start: then it is asked for past that. */
async function fetchFile(address: string) {
  if (!(await hasFetched(address, 'default')) && !(await hasFetched(address, 'reload')))
    throw new Error(`${address} is missing`);
}

/** By address. What `index.html` names is here already. */
const files = new Map<string | null, () => Promise<void>>();
for (const script of document.querySelectorAll('script[src]'))
  files.set(script.getAttribute('src'), async () => {});

function fileAt(address: string): Promise<void> {
  const file = files.get(address) ?? lazily(() => fetchFile(address));
  files.set(address, file);
  return file();
}

/**
 * The build puts this around every `import()`, with the files that it needs. Web views remember an import that has
 * failed until the application starts anew, but no `fetch`: so nothing is imported before all of that has come.
 */
export async function importFetched<T>(run: () => Promise<T>, needed: string[] = []): Promise<T> {
  try {
    await Promise.all(needed.map((file) => fileAt(import.meta.env.BASE_URL + file)));
    return await run();
  } catch (error) {
    EventBus.emit('codeMissing');
    throw error;
  }
}
