import { effect } from '@preact/signals';
import {
  DEVICE_TYPE,
  httpConnectionCreateZC,
  httpConnectionJoinZC,
  httpUpdateMediaDevice,
} from '../api/meeting';
import { GroupState, JoinType } from '../api/records/meeting';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { Attempts, onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import { ok } from '../core/result';
import { type JoinMeetingParams, signallingUrl } from '../media/RoomClientRepository';
import { BAD_JOIN_PARAMETERS, type JoinError, mediaRoomError, requestError } from './joinErrors';
import type { Meeting } from './Meeting';
import { JOINED_ELSEWHERE, syncMembership } from './membership';
import { webSocketManager } from './push/WebSocketManager';
import { recoverMissingMedia } from './recoverMissingMedia';
import { catchUp, NOT_LISTED_YET, reload, reloadLater } from './reload';
import { REQUEST_TIMEOUT_MS, RETRY_DELAY_MS, randomDelay, withTimeout } from './retry';

/**
 * How long to wait for a push message after the SFU has closed the media room, because it tells why: the meeting is
 * over, or the user was removed.
 */
const PUSH_GRACE_MS = 3000;
/**
 * If the client has to rejoin the media room again within this time, because the SFU has closed it each time, the user
 * has joined on another device.
 */
const TAKEOVER_WINDOW_MS = 15_000;
const PHONE_NAME_TIMEOUT_MS = 5000;
/** Several devices change within this time, such as when the client joins or a headset is plugged in. */
const DEVICE_REPORT_DELAY_MS = 500;

/**
 * Connects to the media room and loads the meeting at the same time. Returns why that failed, or `undefined` if it
 * succeeded or `abortSignal` was aborted.
 */
export async function connect(meeting: Meeting, abortSignal: AbortSignal): Promise<JoinError | undefined> {
  // the page updates before the requests are sent
  if (!(await clock.sleep(0, abortSignal))) return undefined;
  const loading = reload(meeting);
  const joinError = await enterMediaRoom(meeting, abortSignal);
  // a retry may help, so it doesn't wait for the member list
  if (joinError?.cause === 'silence') return joinError;
  const firstLoadError = await loading;
  if (abortSignal.aborted || meeting.isLeaving) return undefined;
  // the service may give a better reason, such as the end of the meeting
  if (joinError)
    return firstLoadError?.cause === 'over' || firstLoadError?.cause === 'removed'
      ? firstLoadError
      : joinError;
  // the service may know its members only after they have joined the media room, so an error before that doesn't count
  const loadError = firstLoadError && (await reload(meeting));
  if (meeting.isLeaving) return undefined;
  if (loadError && loadError !== NOT_LISTED_YET) return loadError;
  meeting.connected();
  // the user may have become host when the media room was created, after the members were loaded
  const isCreator = meeting.joinReply.join_param?.join_type === JoinType.create;
  if (loadError || (isCreator && !firstLoadError)) void reload(meeting);
  // the member list may be older than the groups, and no push message tells later who is in which group
  if (meeting.groups.group.value.state > GroupState.ended) reloadLater(meeting);
  return undefined;
}

/** Asks the zone server for the media room and joins it. Returns why that failed. */
async function enterMediaRoom(meeting: Meeting, abortSignal: AbortSignal): Promise<JoinError | undefined> {
  const { joinReply, joinOptions, roomClient, selfMember } = meeting;
  const { join_type, is_audio_off, is_video_off } = joinReply.join_param ?? {};
  if (join_type !== JoinType.join && join_type !== JoinType.create) return BAD_JOIN_PARAMETERS;
  const room = await withTimeout(REQUEST_TIMEOUT_MS, abortSignal, requestMediaRoom(meeting, join_type));
  if (abortSignal.aborted) return undefined;
  if (!room.ok) return requestError(room.error);

  await roomClient.joinMeetingWithParams(
    {
      displayName: selfMember.username,
      // getters, because the host may mute the user while they are joining
      get microphoneOn() {
        return is_audio_off === 0 && !joinOptions.muteOnJoin;
      },
      get cameraOn() {
        return is_video_off === 0 && !joinOptions.videoOffOnJoin;
      },
      findRoom: roomFinder(meeting),
    },
    room.value,
  );
  if (abortSignal.aborted) return undefined;
  const { connectionState, signalClient } = roomClient.engine;
  if (connectionState.value === 'disconnected') return mediaRoomError(signalClient.isRejected);
  void meeting.own.keepAudioOutput();
  followEngine(meeting);
  return undefined;
}

/** Requests the URL of the media room from the zone server. */
async function requestMediaRoom({ joinReply, selfMember, uuid }: Meeting, join_type: JoinType) {
  const { conf: { accid, conf_type, capacity } = {}, join_param: { zone_url } = {} } = joinReply;
  const room = { zone_url, conf_type, memid: selfMember.memid, uuid };
  const isCreator = join_type === JoinType.create;
  const address = await (isCreator
    ? httpConnectionCreateZC({ ...room, accid, capacity })
    : httpConnectionJoinZC(room));
  if (!address.ok) return address;
  const params: JoinMeetingParams = {
    roomId: uuid,
    peerId: selfMember.memid,
    requestType: isCreator ? 'create' : 'join',
    wssUrl: address.value,
    confType: conf_type,
    capacity,
  };
  return ok(params);
}

/**
 * Returns the function with which the engine finds the media room again after a disconnect. It resolves to the room's
 * URL, or to `undefined` if the user is no longer a member.
 */
function roomFinder(meeting: Meeting) {
  let rejoinedAt = Number.NEGATIVE_INFINITY;
  return async (isClosed: boolean): Promise<string | undefined> => {
    // the SFU has probably restarted and lost all members, who would otherwise all rejoin at once
    let goesOn = await randomDelay(meeting);
    if (isClosed) goesOn = await clock.sleep(PUSH_GRACE_MS, meeting.signal);
    const trigger = isClosed ? 'media room closed' : undefined;
    while (goesOn && (await syncMembership(meeting, trigger)) !== 'gone') {
      // the difference is negative if the clock was set back
      const isTaken = isClosed && Math.abs(clock.now() - rejoinedAt) < TAKEOVER_WINDOW_MS;
      if (isTaken) return void meeting.leaveMeeting(JOINED_ELSEWHERE);
      const room = await requestMediaRoom(meeting, JoinType.join);
      if (room.ok) {
        if (isClosed) rejoinedAt = clock.now();
        return signallingUrl(room.value);
      }
      goesOn = await clock.sleep(RETRY_DELAY_MS, meeting.signal);
    }
    return undefined;
  };
}

/**
 * The engine could not reconnect. If the service still lists the user, they join the room again, with the same devices
 * on.
 */
async function handleMediaLoss(meeting: Meeting) {
  const place = await syncMembership(meeting, 'media room closed');
  if (place === 'here') meeting.rejoin();
  else if (!place) meeting.connectionLost();
}

/** Applies events of the media room until the user leaves it. */
function followEngine(meeting: Meeting) {
  const { signal, members, selfMember } = meeting;
  const { connectionState, events, own, remote, devices, signalClient } = meeting.roomClient.engine;
  const reports = new Attempts(signal);
  const stops = [
    connectionState.subscribe((state) => state === 'disconnected' && void handleMediaLoss(meeting)),
    // remembers the devices that are on, for a rejoin
    effect(() => {
      if (/^(connected|reconnecting)$/.test(connectionState.value))
        Object.assign(meeting.joinOptions, meeting.currentDevices);
    }),
    remote.activeSpeakers.subscribe((speakers) => members.changeSpeakActivity(speakers)),
    devices.names.subscribe((names) => {
      const device = { ...names, memid: selfMember.memid, device: DEVICE_TYPE, version: AppConfig.version };
      clock.after(DEVICE_REPORT_DELAY_MS, () => void httpUpdateMediaDevice(device), reports.next());
    }),
    // the push message about the user's camera may get lost
    effect(() => {
      const isOpen = own.cwebcam.value !== undefined;
      if (isOpen === selfMember.isCameraOpen) return;
      const video_status = isOpen ? DeviceStatus.on : DeviceStatus.off;
      members.update([{ memid: selfMember.memid, video_status }]);
    }),
  ];
  onAbort(signal, () => stops.map((stop) => stop()));
  const resync = async () => {
    if (!(await randomDelay(meeting))) return;
    webSocketManager.replaceSocket();
    void catchUp(meeting);
  };
  events.on('reconnected', resync, signal);
  recoverMissingMedia(meeting);
  own.events.on('lost', (text) => meeting.tell(text, 'fail'), signal);
  // the host has muted the user, and the push message about it may get lost
  signalClient.events.on(
    'producerPaused',
    () => meeting.meetingSession.switcher.keepOff({ muteOnJoin: true }),
    signal,
  );

  signalClient.events.on('newPhone', ({ memid }) => void addPhoneMember(meeting, memid), signal);
  signalClient.events.on(
    'phoneStatus',
    ({ memid, status }) => status === 2 && members.remove([memid]),
    signal,
  );
}

/**
 * The SFU announces a member who calls from a phone. Their name follows by push message. If it doesn't, they may have
 * left before this client received the announcement, so the member list is loaded.
 */
async function addPhoneMember(meeting: Meeting, memid: string) {
  const { members, signal } = meeting;
  if (members.getMemberModel(memid)) return;
  members.add([{ memid, username: memid, mem_device_type: DeviceType.phone }]);
  if (!(await clock.sleep(PHONE_NAME_TIMEOUT_MS, signal)) || !(await randomDelay(meeting))) return;
  if (members.getMemberModel(memid)?.isKnown === false) await reload(meeting, 'mem_seq');
}
