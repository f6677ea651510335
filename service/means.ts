import { WebSocketServer } from 'ws';
import type { Choices } from './choices';
import { startRelay } from './sfu/relay';

/** What carries sockets and media, and how the service does what others do otherwise. Simulations have their own. */
export const means = {
  WebSocketServer,
  startRelay,
  /** How long the SFU remembers a peer without a connection. */
  memory: 120_000,
  otherwise: new Set() as Choices,
};
export type Means = typeof means;
