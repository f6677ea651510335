import { EventBus } from './EventBus';
import { lazily } from './lazily';

/** What a server or something before it may answer instead of a file, also with the status 200. */
const isPage = ({ headers }: Response) => headers.get('content-type')?.startsWith('text/html');

/** Fetches a file into the browser's cache. Style sheets apply in the order in which they were asked for. */
async function fetchFile(address: string) {
  const style = address.endsWith('.css') && document.head.appendChild(document.createElement('style'));
  try {
    const reply = await fetch(address);
    if (!reply.ok || isPage(reply)) throw new Error(`${address}: ${reply.status}`);
    const text = await reply.text();
    if (style) style.textContent = text;
  } catch (error) {
    if (style) style.remove();
    throw error;
  }
}

/** By address. What `index.html` names is here already. */
const files = new Map<string | null, () => Promise<void>>();
for (const one of document.querySelectorAll('script, link'))
  files.set(one.getAttribute('src') ?? one.getAttribute('href'), async () => {});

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
