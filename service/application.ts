import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { compress } from 'hono/compress';

/** Serves a built application as `docs/real-servers.md` asks for it; without a `policy` its pages may do anything. */
export const serveApplication = (folder: string, policy: string) =>
  new Hono().use(compress()).get(
    '*',
    serveStatic({
      root: folder,
      onFound(path, { header }) {
        const isKept = /[\\/]assets[\\/]/.test(path);
        header('Cache-Control', isKept ? 'max-age=31536000, immutable' : 'no-cache');
        if (policy) header('Content-Security-Policy', policy);
      },
    }),
  );
