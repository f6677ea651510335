import { WebSocketServer } from 'ws';
import { startRelay } from './sfu/relay';
import type { Variants } from './variants';

/** Parts of the service that the simulation replaces: the WebSocket server and the media relay. */
export const defaultDependencies = {
  WebSocketServer,
  startRelay,
  /** How long the SFU keeps a member whose connection is lost. */
  peerTimeoutMs: 120_000,
  variants: new Set() as Variants,
};
export type Dependencies = typeof defaultDependencies;
