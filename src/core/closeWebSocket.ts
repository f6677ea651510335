/**
 * Closes a WebSocket and removes its handlers. One that is still connecting is closed as soon as it is open, because
 * Chromium may close it with the status code of a page that the user has left, and the service would remove them from
 * the meeting.
 */
export function closeWebSocket(socket: WebSocket) {
  socket.onopen = socket.onmessage = socket.onclose = null;
  if (socket.readyState === WebSocket.CONNECTING) socket.onopen = () => socket.close();
  else socket.close();
}
