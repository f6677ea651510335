import { on, once } from 'node:events';
import { WebSocket } from 'ws';

/** An address of the SFU as the peer uses it that got it. */
export const signallingUrl = (address: string, roomId: string, peerId: string) =>
  `${address}/?${new URLSearchParams({ roomId, peerId, request_type: 'join' })}`;

/** A peer that asks one thing after the other, and gets the whole frames. */
export function connect(address: string, roomId: string, peerId: string) {
  const socket = new WebSocket(signallingUrl(address, roomId, peerId), 'protoo');
  const opened = once(socket, 'open');
  const frames = on(socket, 'message');
  return async (method: string, data = {}) => {
    await opened;
    socket.send(JSON.stringify({ request: true, id: 1, method, data }));
    return JSON.parse(String((await frames.next()).value[0]));
  };
}

/** What is said of a track that is published. */
export const publication = (transportId: string, kind: 'audio' | 'video', ssrc: number, appData = {}) => ({
  transportId,
  kind,
  appData,
  rtpParameters: {
    codecs: [],
    headerExtensions: [],
    encodings: [{ ssrc }],
    rtcp: { cname: '', reducedSize: true },
  },
});
