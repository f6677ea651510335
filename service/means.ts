import { WebSocketServer } from 'ws';
import { startRelay } from './sfu/relay';

/** What carries sockets and media, and how the SFU treats whom it has lost. Simulations have their own. */
export const means = {
  WebSocketServer,
  startRelay,
  /** How long the SFU remembers a peer without a connection. */
  memory: 120_000,
  /** It lets nobody in whom it still has, until they leave. */
  isStrict: false,
};
export type Means = typeof means;
