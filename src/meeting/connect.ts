import { effect } from '@preact/signals';
import { DEVICE, httpConnectionCreateZC, httpConnectionJoinZC, httpUpdateMediaDevice } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import { ok } from '../core/result';
import { type JoinMeetingParams, signallingUrl } from '../media/RoomClientRepository';
import { BAD_JOIN_PARAMETERS, type JoinError, mediaRoomError, requestError } from './joinErrors';
import type { Meeting } from './Meeting';
import { JOINED_ELSEWHERE, syncMembership } from './membership';
import { webSocketManager } from './push/WebSocketManager';
import { recoverMissingAudio } from './recoverMissingAudio';
import { catchUp, reload, UNLISTED } from './reload';
import { REQUEST_TIMEOUT_MS, RETRY_DELAY_MS, randomDelay, withTimeout } from './retry';

/** The SFU may be quicker than the push channel to say that a meeting is over, or that somebody was removed. */
const PUSH_GRACE_MS = 3000;
/** Closed twice within this time: the person has joined on another device. */
const TAKEOVER_WINDOW_MS = 20_000;
const PHONE_NAME_TIMEOUT_MS = 5000;

/**
 * Leads into the media room, and learns who is there. Answers what stands in the way; `abortSignal` ends when the person goes
 * elsewhere.
 */
export async function connect(meeting: Meeting, abortSignal: AbortSignal): Promise<JoinError | undefined> {
  // The screen goes on before the requests.
  if (!(await clock.sleep(0, abortSignal))) return undefined;
  const loading = reload(meeting);
  const joinError = await enterMediaRoom(meeting, abortSignal);
  if (joinError?.cause === 'silence') return joinError;
  const refusal = await loading;
  if (abortSignal.aborted || meeting.isLeaving) return undefined;
  // the service may know better why: the meeting has just ended
  if (joinError) return refusal?.cause === 'over' || refusal?.cause === 'removed' ? refusal : joinError;
  // it may know its members only once the media room is open: until then a refusal means nothing
  const missing = refusal && (await reload(meeting));
  if (meeting.isLeaving) return undefined;
  if (missing && missing !== UNLISTED) return missing;
  meeting.connected();
  /** Who starts a meeting may be its host only once it runs, and not by what was known before. */
  const isCreator = meeting.joinReply.join_param?.join_type === JoinType.create;
  if (missing || (isCreator && !refusal)) void reload(meeting);
  return undefined;
}

/** Has the zone server open the media room, and joins it. */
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
      /** The host may have a word until it is switched on. */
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
  if (connectionState.value === 'disconnected') return mediaRoomError(signalClient.isRefused);
  followEngine(meeting);
  return undefined;
}

/** Asks the zone server for the way into the media room. */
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

/** Tells the engine where the media room is now, if the person is still in the meeting. */
function roomFinder(meeting: Meeting) {
  let closedAt = Number.NEGATIVE_INFINITY;
  return async (isClosed: boolean): Promise<string | undefined> => {
    const isTaken = isClosed && clock.elapsed() - closedAt < TAKEOVER_WINDOW_MS;
    if (isClosed) closedAt = clock.elapsed();
    // an SFU that forgets one of them has mostly forgotten all
    let goesOn = await randomDelay(meeting);
    if (isClosed) goesOn = await clock.sleep(PUSH_GRACE_MS, meeting.signal);
    const trigger = isClosed ? 'media room closed' : undefined;
    while (goesOn && (await syncMembership(meeting, trigger)) !== 'gone') {
      if (isTaken) return void meeting.leaveMeeting(JOINED_ELSEWHERE);
      const room = await requestMediaRoom(meeting, JoinType.join);
      if (room.ok) return signallingUrl(room.value);
      goesOn = await clock.sleep(RETRY_DELAY_MS, meeting.signal);
    }
    return undefined;
  };
}

/** The media room didn't come back. Whom the service still has there comes in once more, with what was on. */
async function handleMediaLoss(meeting: Meeting) {
  const place = await syncMembership(meeting, 'media room closed');
  if (place === 'here') meeting.rejoin();
  else if (!place) meeting.connectionLost();
}

/** Takes over what the media room tells, until the meeting is left. */
function followEngine(meeting: Meeting) {
  const { signal, members, selfMember } = meeting;
  const { connectionState, events, own, remote, devices, signalClient } = meeting.roomClient.engine;
  const stops = [
    connectionState.subscribe((state) => state === 'disconnected' && void handleMediaLoss(meeting)),
    /** With these they come in anew. */
    effect(() => {
      if (/^(connected|reconnecting)$/.test(connectionState.value))
        Object.assign(meeting.joinOptions, meeting.currentDevices);
    }),
    remote.activeSpeakers.subscribe((speakers) => members.changeSpeakActivity(speakers)),
    devices.names.subscribe((names) => {
      const device = { ...names, memid: selfMember.memid, device: DEVICE, version: AppConfig.version };
      void httpUpdateMediaDevice(device);
    }),
    /** The push that tells of the own camera may get lost. */
    effect(() => {
      const isOpen = own.cwebcam.value !== undefined;
      if (isOpen === selfMember.isCameraOpen) return;
      const video_status = isOpen ? DeviceStatus.on : DeviceStatus.off;
      members.update([{ memid: selfMember.memid, video_status }]);
    }),
  ];
  onAbort(signal, () => stops.map((stop) => stop()));
  const renew = async () => {
    if (!(await randomDelay(meeting))) return;
    webSocketManager.replaceSocket();
    void catchUp(meeting);
  };
  events.on('reconnected', renew, signal);
  recoverMissingAudio(meeting);
  own.events.on('lost', (text) => meeting.tell(text, 'fail'), signal);
  /** The host has muted them, which may have gone unheard. */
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
 * The SFU announces a member who calls from a phone. Their name follows by push message. If it doesn't, they may have left
 * before this client received the announcement, so the member list is loaded.
 */
async function addPhoneMember(meeting: Meeting, memid: string) {
  const { members, signal } = meeting;
  if (members.getMemberModel(memid)) return;
  members.add([{ memid, username: memid, mem_device_type: DeviceType.phone }]);
  if (!(await clock.sleep(PHONE_NAME_TIMEOUT_MS, signal)) || !(await randomDelay(meeting))) return;
  if (members.getMemberModel(memid)?.isKnown === false) await reload(meeting, 'mem_seq');
}
