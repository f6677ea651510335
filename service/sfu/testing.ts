import { on, once } from 'node:events';
import { WebSocket } from 'ws';

/** Adds the client's parameters to a signalling URL of the SFU. */
export const signallingUrl = (address: string, roomId: string, peerId: string) =>
  `${address}/?${new URLSearchParams({ roomId, peerId, request_type: 'join' })}`;

/** Connects to the SFU. Returns a function that sends a request, and returns the next frame. */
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

/** Returns the data of a "produce" request. */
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
