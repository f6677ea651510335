import { WebSocketServer } from 'ws';
import { startRelay } from './sfu/relay';
import type { Variants } from './variants';

/** What carries sockets and media, and how the service does what others do otherwise. Simulations have their own. */
export const defaultDependencies = {
  WebSocketServer,
  startRelay,
  /** How long the SFU remembers a peer without a connection. */
  peerTimeoutMs: 120_000,
  variants: new Set() as Variants,
};
export type Dependencies = typeof defaultDependencies;
