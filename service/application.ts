import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { compress } from 'hono/compress';

/**
 * Serves a build with the headers that `docs/real-servers.md` requires. `policy` is the Content-Security-Policy, if
 * any.
 */
export const serveApplication = (folder: string, policy: string) =>
  new Hono().use(compress()).get(
    '*',
    serveStatic({
      root: folder,
      onFound(path, { header }) {
        const hasHashedName = /[\\/]assets[\\/]/.test(path);
        header('Cache-Control', hasHashedName ? 'max-age=31536000, immutable' : 'no-cache');
        if (policy) header('Content-Security-Policy', policy);
      },
    }),
  );
