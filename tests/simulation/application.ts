/* The application without its pages. The simulation bundles this file and runs it once for each device. */
import { effect, signal } from '@preact/signals';
import { LoginDataModel } from '../../src/api/records/account';
import { keepSignedIn, updateSession } from '../../src/api/renewal';
import { AppConfig } from '../../src/core/AppConfig';
import { onAbort } from '../../src/core/abortSignals';
import { clock, type TimeSource } from '../../src/core/clock';
import { type LogSink, logTo } from '../../src/core/log';
import { networkCheck } from '../../src/core/network';
import { systemInfoModel } from '../../src/core/SystemTool';
import { session } from '../../src/core/session';
import { userDefault } from '../../src/core/UserDefault';
import type { Meeting } from '../../src/meeting/Meeting';
import { webSocketManager } from '../../src/meeting/push/WebSocketManager';
import { NoticeCards } from '../../src/screens/meeting/room/cards/NoticeCards';

export { EventBus } from '../../src/core/EventBus';
export { meetingManager } from '../../src/meeting/MVMeetingManager';
export { session, webSocketManager };

const REACTION_TIME_MS = 3000;
/** How many videos a screen shows at once. */
const MAX_TILES = 16;
const unknownDevice = {
  cbrand: '',
  cversion: '',
  expireat: '',
  apptoken: '',
  cmodel: '',
  cosversion: '',
  costype: '',
};

/** Starts the application for a signed-in user. */
export function start(user: object, machineid: string, time: TimeSource, log: LogSink) {
  clock.use(time);
  logTo(log);
  Object.assign(AppConfig, { api: 'http://localhost', push: 'ws://localhost' });
  userDefault.open(localStorage);
  userDefault.saveLoginInfo(LoginDataModel.read(user));
  userDefault.isFirstStart.value = false;
  systemInfoModel.value = { ...unknownDevice, machineid };
  networkCheck();
  void updateSession().then(() => webSocketManager.openSocket());
  void keepSignedIn(session.signal);
  // the user presses 重新连接 when the push channel is lost
  const { isLost } = webSocketManager;
  isLost.subscribe(
    (lost) => void (lost && clock.after(REACTION_TIME_MS, () => webSocketManager.openSocket())),
  );
}

/** The stored sign-in, which a reloaded page finds again. */
export const storedSignIn = () => ({
  token: userDefault.sessionid.value,
  activitytimeout: userDefault.userExpireat.value,
});

/** Sets whether the microphone and the camera are on when the user creates a meeting. */
export function setJoinDevices(mic: boolean, camera: boolean) {
  userDefault.joinMeetMute.value = !mic;
  userDefault.joinMeetVideoOpen.value = camera;
}

/** Does what the pages of a meeting do: subscribes to the cameras of the others and to the share. */
export function showMeeting(meeting: Meeting) {
  const { roomClient, members, share, signal: abortSignal } = meeting;
  const { cameraViews, shareViews, engine } = roomClient;
  new NoticeCards(meeting, signal(0), abortSignal);
  engine.remote.isRoomVisible.value = true;
  const tiles = new Map<string, AbortController>();
  const stopTiles = effect(() => {
    // in a long meeting, there are more phones and room systems than tiles
    const others = members.memberList.value
      .filter(({ isSelf }) => !isSelf)
      .sort((one, other) => Number(!one.userid) - Number(!other.userid))
      .slice(0, MAX_TILES)
      .map(({ memid }) => memid);
    for (const [memid, tile] of tiles) {
      if (others.includes(memid)) continue;
      tile.abort();
      tiles.delete(memid);
    }
    for (const memid of others) {
      if (tiles.has(memid)) continue;
      const tile = new AbortController();
      tiles.set(memid, tile);
      queueMicrotask(() => void cameraViews.add(memid, 0, tile.signal));
    }
  });
  // the host keeps the list of groups open
  const stopSplit = effect(() => void (meeting.selfMember.isHost && meeting.groups.split.value));
  const stopShare = effect(() => {
    const sharer = share.sharePeer.value?.memid;
    const shown = new AbortController();
    queueMicrotask(() => void showShare(sharer, shown.signal));
    return () => shown.abort();
  });
  // if the share can't be shown, the user presses 重新加载
  async function showShare(sharer: string | undefined, shown: AbortSignal) {
    while (sharer && !shown.aborted) {
      const view = new AbortController();
      onAbort(shown, () => view.abort());
      if ((await shareViews.add(sharer, 0, view.signal)) || !(await clock.sleep(REACTION_TIME_MS, shown)))
        return;
      view.abort();
    }
  }
  onAbort(abortSignal, () => {
    stopTiles();
    stopSplit();
    stopShare();
    for (const tile of tiles.values()) tile.abort();
  });
}
