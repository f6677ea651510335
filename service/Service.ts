import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';

/** What a running service is made of; every area adds its requests and sockets. */
export interface Frame {
  app: Hono;
  server: Server;
}

export interface Service {
  url: string;
  port: number;
  close(): Promise<void>;
}

/** Starts the local meeting service on the loopback address; port 0 takes a free one. */
export async function startService({ port = 0 } = {}): Promise<Service> {
  const app = new Hono();
  const server = createServer(getRequestListener(app.fetch));
  await new Promise<void>((done, fail) => {
    server.once('error', fail).listen(port, '127.0.0.1', done);
  });
  const { port: taken } = server.address() as AddressInfo;
  return {
    url: `http://localhost:${taken}`,
    port: taken,
    close: () =>
      new Promise((done) => {
        server.close(() => done());
        server.closeAllConnections();
      }),
  };
}
