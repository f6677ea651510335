import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { getRequestListener } from '@hono/node-server';
import { serveApplication } from './application';
import type { Choice } from './choices';
import { means } from './means';
import { createRouter } from './router';
import { routes } from './routes';
import { Site } from './Site';

const built = fileURLToPath(new URL('../dist', import.meta.url));

export interface Service {
  url: string;
  port: number;
  close(): Promise<void>;
}

/**
 * Starts the local meeting service on the loopback address; port 0 takes a free one. `application` is the folder that
 * it serves to browsers, and `policy` says what its pages may do. `otherwise` turns some of its `choices` round.
 */
export async function startService({
  port = 0,
  log = (_: string) => {},
  application = built,
  policy = '',
  otherwise = [] as readonly Choice[],
} = {}): Promise<Service> {
  // Node's own 5 seconds would close connections under requests that are just being sent.
  const server = createServer({ keepAliveTimeout: 60_000 });
  const site = new Site(server, log, { ...means, otherwise: new Set(otherwise) });
  const app = createRouter(site, routes);
  if (existsSync(application)) app.route('/', serveApplication(application, policy));
  server.on('request', getRequestListener(app.fetch));

  await new Promise<void>((done, fail) => {
    server.once('error', fail).listen(port, '127.0.0.1', done);
  });
  const { port: taken } = server.address() as AddressInfo;
  site.url = `http://localhost:${taken}`;
  return {
    url: site.url,
    port: taken,
    close: async () => {
      await site.close();
      await new Promise<void>((done) => {
        server.close(() => done());
        server.closeAllConnections();
      });
    },
  };
}
