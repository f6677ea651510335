import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { getRequestListener } from '@hono/node-server';
import { serveApplication } from './application';
import { defaultDependencies } from './dependencies';
import { MeetingServer } from './MeetingServer';
import { createRouter } from './router';
import { routes } from './routes';
import type { Variant } from './variants';

const BUILT_APPLICATION = fileURLToPath(new URL('../dist', import.meta.url));

export interface Service {
  url: string;
  port: number;
  close(): Promise<void>;
}

/**
 * Starts the local meeting service on the loopback address. Port 0 chooses a free port. `application` is the folder of
 * the built application, and `policy` its `Content-Security-Policy`. `publicUrl` is the URL of a reverse proxy in front
 * of the service.
 */
export async function startService({
  port = 0,
  log = (_: string) => {},
  application = BUILT_APPLICATION,
  policy = '',
  publicUrl = '',
  variants = [] as readonly Variant[],
} = {}): Promise<Service> {
  // after the default of 5 s, Node would close connections on which a client is just sending a request
  const httpServer = createServer({ keepAliveTimeout: 60_000 });
  const server = new MeetingServer(httpServer, log, { ...defaultDependencies, variants: new Set(variants) });
  const app = createRouter(server, routes);
  if (existsSync(application)) app.route('/', serveApplication(application, policy));
  httpServer.on('request', getRequestListener(app.fetch));

  await new Promise<void>((done, fail) => {
    httpServer.once('error', fail).listen(port, '127.0.0.1', done);
  });
  const { port: taken } = httpServer.address() as AddressInfo;
  const url = `http://localhost:${taken}`;
  server.url = publicUrl || url;
  return {
    url,
    port: taken,
    close: async () => {
      await server.close();
      await new Promise<void>((done) => {
        httpServer.close(() => done());
        httpServer.closeAllConnections();
      });
    },
  };
}
