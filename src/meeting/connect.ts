import { effect } from '@preact/signals';
import { DEVICE, httpConnectionCreateZC, httpConnectionJoinZC, httpUpdateMediaDevice } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { atEnd } from '../core/lifetime';
import { ok } from '../core/result';
import { type JoinMeetingParams, signallingUrl } from '../media/RoomClientRepository';
import type { Meeting } from './Meeting';
import { NO_WAY_IN, notJoined, type Obstacle, refusal } from './obstacles';
import { LONGEST_ANSWER, ownTurn, PAUSE, within } from './patiently';
import { webSocketManager } from './push/WebSocketManager';
import { catchUp, reload, UNLISTED } from './reload';
import { watchVoices } from './watchVoices';
import { bringToPlace, JOINED_ELSEWHERE } from './whereabouts';

/** The SFU may be quicker than the push channel to say that a meeting is over, or that somebody was removed. */
const LAST_WORD = 3000;
/** Closed twice within this time: the person has joined on another device. */
const STEADY = 20_000;

/**
 * Leads into the media room, and learns who is there. Answers what stands in the way; `wanted` ends when the person goes
 * elsewhere.
 */
export async function connect(meeting: Meeting, wanted: AbortSignal): Promise<Obstacle | undefined> {
  // The screen goes on before the requests.
  if (!(await clock.sleep(0, wanted))) return undefined;
  const loading = reload(meeting);
  const obstacle = await enterMediaRoom(meeting, wanted);
  if (obstacle?.by === 'silence') return obstacle;
  const refusal = await loading;
  if (wanted.aborted || meeting.hasLeft) return undefined;
  // the service may know better why: the meeting has just ended
  if (obstacle) return refusal?.by === 'over' || refusal?.by === 'removed' ? refusal : obstacle;
  // it may know its members only once the media room is open: until then a refusal means nothing
  const missing = refusal && (await reload(meeting));
  if (meeting.hasLeft) return undefined;
  if (missing && missing !== UNLISTED) return missing;
  meeting.connected();
  /** Who starts a meeting may be its host only once it runs, and not by what was known before. */
  const isCreator = meeting.reply.join_param?.join_type === JoinType.create;
  if (missing || (isCreator && !refusal)) void reload(meeting);
  return undefined;
}

/** Has the zone server open the media room, and joins it. */
async function enterMediaRoom(meeting: Meeting, wanted: AbortSignal): Promise<Obstacle | undefined> {
  const { reply, entry, roomClient, selfMember } = meeting;
  const { join_type, is_audio_off, is_video_off } = reply.join_param ?? {};
  if (join_type !== JoinType.join && join_type !== JoinType.create) return NO_WAY_IN;
  const room = await within(LONGEST_ANSWER, wanted, askZone(meeting, join_type));
  if (wanted.aborted) return undefined;
  if (!room.ok) return refusal(room.error);

  await roomClient.joinMeetingWithParams(
    {
      displayName: selfMember.username,
      /** The host may have a word until it is switched on. */
      get microphoneOn() {
        return is_audio_off === 0 && !entry.muteOnJoin;
      },
      get cameraOn() {
        return is_video_off === 0 && !entry.videoOffOnJoin;
      },
      findRoom: roomFinder(meeting),
    },
    room.value,
  );
  if (wanted.aborted) return undefined;
  const { connectionState, signalClient } = roomClient.engine;
  if (connectionState.value === 'disconnected') return notJoined(signalClient.isRefused);
  follow(meeting);
  return undefined;
}

/** Asks the zone server for the way into the media room. */
async function askZone({ reply, selfMember, uuid }: Meeting, join_type: JoinType) {
  const { conf: { accid, conf_type, capacity } = {}, join_param: { zone_url } = {} } = reply;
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
    const isTaken = isClosed && clock.elapsed() - closedAt < STEADY;
    if (isClosed) closedAt = clock.elapsed();
    // an SFU that forgets one of them has mostly forgotten all
    let goesOn = await ownTurn(meeting);
    if (isClosed) goesOn = await clock.sleep(LAST_WORD, meeting.signal);
    const sign = isClosed ? 'media room closed' : undefined;
    while (goesOn && (await bringToPlace(meeting, sign)) !== 'gone') {
      if (isTaken) return void meeting.leaveMeeting(JOINED_ELSEWHERE);
      const room = await askZone(meeting, JoinType.join);
      if (room.ok) return signallingUrl(room.value);
      goesOn = await clock.sleep(PAUSE, meeting.signal);
    }
    return undefined;
  };
}

/** The media room didn't come back. Whom the service still has there comes in once more, with what was on. */
async function afterLoss(meeting: Meeting) {
  const place = await bringToPlace(meeting, 'media room closed');
  if (place === 'here') meeting.comeAnew();
  else if (!place) meeting.lost();
}

/** Takes over what the media room tells, until the meeting is left. */
function follow(meeting: Meeting) {
  const { signal, members, selfMember } = meeting;
  const { connectionState, events, own, remote, devices, signalClient } = meeting.roomClient.engine;
  const stops = [
    connectionState.subscribe((state) => state === 'disconnected' && void afterLoss(meeting)),
    /** With these they come in anew. */
    effect(() => {
      if (/^(connected|reconnecting)$/.test(connectionState.value))
        Object.assign(meeting.entry, meeting.devicesNow);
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
  atEnd(signal, () => stops.map((stop) => stop()));
  const renew = async () => {
    if (!(await ownTurn(meeting))) return;
    webSocketManager.refresh();
    void catchUp(meeting);
  };
  events.on('reconnected', renew, signal);
  watchVoices(meeting);
  own.events.on('lost', (text) => meeting.tell(text, 'fail'), signal);
  /** The host has muted them, which may have gone unheard. */
  signalClient.events.on('producerPaused', () => meeting.stay.way.order({ muteOnJoin: true }), signal);

  /** People on the phone network are announced by the SFU, and later with their names by the push channel. */
  signalClient.events.on(
    'newPhone',
    ({ memid }) => {
      if (!members.getMemberModel(memid))
        members.add([{ memid, username: memid, mem_device_type: DeviceType.phone }]);
    },
    signal,
  );
  signalClient.events.on(
    'phoneStatus',
    ({ memid, status }) => status === 2 && members.remove([memid]),
    signal,
  );
}
