import '../../tests/support/ownCamera';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { meetingManager } from './MVMeetingManager';
import { webSocketManager } from './push/WebSocketManager';

/** Records captured tracks and sockets to the SFU. Returns a function that lists those that are still open. */
function trackResources() {
  const tracks: MediaStreamTrack[] = [];
  const sockets: WebSocket[] = [];
  const { mediaDevices } = navigator;
  const capture = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (constraints) => {
    const stream = await capture(constraints);
    tracks.push(...stream.getTracks());
    return stream;
  };
  // the browser would require a click
  mediaDevices.getDisplayMedia = () => mediaDevices.getUserMedia({ video: true });
  window.WebSocket = class extends WebSocket {
    constructor(...args: ConstructorParameters<typeof WebSocket>) {
      super(...args);
      if (args[1]) sockets.push(this);
    }
  };
  return () => [
    ...tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind),
    ...sockets.filter(({ readyState }) => readyState === WebSocket.OPEN).map(() => 'socket'),
  ];
}

/** Signs in sample user `as` in this window. Their settings aren't stored. */
export async function signIn(service: string, as: number) {
  clock.hurry();
  const resources = trackResources();
  AppConfig.api = service;
  AppConfig.push = service.replace(/^http/, 'ws');
  const stored = new Map<string, string>();
  userDefault.open({
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => void stored.set(key, value),
    removeItem: (key) => void stored.delete(key),
  });
  const user = await (await fetch(`${service}/dev/user?as=${as}`)).json();
  userDefault.saveLoginInfo(user.data?.[0] ?? user);
  webSocketManager.openSocket();
  return { meetingManager, webSocketManager, userDefault, session, resources };
}

export type UserWindow = Awaited<ReturnType<typeof signIn>> & { close(): void };

/** Signs in a sample user in a new frame, which loads its own copy of all modules. */
export async function openWindow(service: string, as: number): Promise<UserWindow> {
  const frame = document.createElement('iframe');
  frame.allow = 'camera; microphone';
  document.body.append(frame);
  const load = (frame.contentWindow as unknown as typeof globalThis).Function('path', 'return import(path)');
  const { signIn: signInThere } = await load(import.meta.url);
  return { ...(await signInThere(service, as)), close: () => frame.remove() };
}
