import * as v from 'valibot';
import { DeviceStatus } from '../api/records/member';
import type { ProducerSource } from '../sfu/Producer';
import {
  MediaKind,
  type RtpCapabilities,
  RtpParameters,
  type writeRtpCapabilities,
  type writeRtpParameters,
} from '../sfu/records/rtp';
import type {
  DtlsParameters,
  IceParameters,
  SctpCapabilities,
  TransportDescription,
} from '../sfu/records/transport';

/** The WebSocket subprotocol of the signalling. Every frame is a JSON string. */
export const SUBPROTOCOL = 'protoo';

const data = v.nullish(v.unknown(), {});

const frameSchema = v.union([
  v.object({ request: v.literal(true), id: v.number(), method: v.string(), data }),
  v.object({ response: v.literal(true), id: v.number(), ok: v.literal(true), data }),
  v.object({
    response: v.literal(true),
    id: v.number(),
    errorCode: v.fallback(v.number(), 500),
    errorReason: v.fallback(v.string(), ''),
  }),
  v.object({ notification: v.literal(true), method: v.string(), data }),
]);

export type Frame = v.InferOutput<typeof frameSchema>;

/** Returns `undefined` for an invalid frame. A response without `ok: true` is an error. */
export function readFrame(text: unknown): Frame | undefined {
  const read = v.safeParse(v.pipe(v.string(), v.parseJson(), frameSchema), text);
  return read.success ? read.output : undefined;
}

/** The `status` of "leave": why the member leaves the media room. */
export enum LeaveType {
  end = 0,
  leave = 2,
  removed = 3,
  toWaitingRoom = 5,
  betweenGroups = 8,
}

/** What a member shares. */
export enum ShareType {
  screen = 2,
  /** Images that the application draws, such as the whiteboard. */
  images = 3,
}

/** The SFU passes the `mediaStatus` on to the service, which pushes it to all members. */
export type AudioStatus = { audio_type: 1; audio_status: DeviceStatus };
export type VideoStatus = { video_type: 1; video_status: DeviceStatus };
export type ShareStatus = { share_type: ShareType; share_status: 1 } | { share_type: 0; share_status: 0 };

export type ProducerAppData =
  | { source: 'mic'; mediaStatus: AudioStatus }
  | { source: 'webcam'; mediaStatus: VideoStatus }
  | { share: true; fromDevice: 'MOBILE'; mediaStatus: ShareStatus };

/** The `mediaStatus` of each source when it is off. */
export const offStatus = {
  mic: { audio_type: 1, audio_status: DeviceStatus.off },
  webcam: { video_type: 1, video_status: DeviceStatus.off },
  screen: { share_type: 0, share_status: 0 },
} satisfies Record<ProducerSource, AudioStatus | VideoStatus | ShareStatus>;

export enum SubscribeType {
  camera = 1,
  share = 3,
}

interface Subscription {
  subscribeType: SubscribeType;
  memlist: string[];
}

interface ProducerRequest {
  data: { producerId: string; appData: { mediaStatus: AudioStatus | VideoStatus | ShareStatus } };
  /** Any status but 0 means that the SFU has rejected the request. */
  response: { status?: number };
}

type NoData = Record<string, never>;

/** The requests of the client. `SignalClient` adds a `sid` to the data of each. */
export interface ClientRequests {
  getRouterRtpCapabilities: { data: NoData; response: RtpCapabilities };
  createWebRtcTransport: {
    data: { forceTcp: false; producing: boolean; consuming: boolean; sctpCapabilities: SctpCapabilities };
    response: TransportDescription;
  };
  connectWebRtcTransport: {
    data: { transportId: string; dtlsParameters: DtlsParameters };
    response: unknown;
  };
  join: {
    data: {
      displayName: string;
      device: { name: string };
      appData: { mediaStatus: AudioStatus & VideoStatus };
      rtpCapabilities: ReturnType<typeof writeRtpCapabilities>;
      sctpCapabilities: SctpCapabilities;
    };
    response: { peers: PeerRecord[] };
  };
  produce: {
    data: {
      transportId: string;
      kind: MediaKind;
      rtpParameters: ReturnType<typeof writeRtpParameters>;
      appData: ProducerAppData;
    };
    response: { id: string };
  };
  pauseProducer: ProducerRequest;
  resumeProducer: { data: { producerId: string; appData: { mediaStatus: AudioStatus } }; response: unknown };
  closeProducer: ProducerRequest;
  subscribeProduce: { data: Subscription & { spatialLayer: number }; response: { result?: number } };
  unsubscribeProduce: { data: Subscription; response: { result?: number } };
  setConsumerPreferredLayers: {
    data: { consumerId: string; spatialLayer: number; temporalLayer: 2 };
    response: unknown;
  };
  getProducerStats: { data: { producerId: string }; response: StreamStats[] };
  getConsumerStats: { data: { consumerId: string }; response: StreamStats[] };
  restartIce: { data: { transportId: string }; response: IceParameters };
  changeDisplayName: { data: { displayName: string }; response: unknown };
  leave: { data: { status: LeaveType }; response: unknown };
}

/** The SFU's statistics of one stream: bits per second, and packets since it began. */
export interface StreamStats {
  type: string;
  bitrate: number;
  packetsLost: number;
  packetCount: number;
  jitter?: number;
}

/** Another member of the media room. `id` is the memid. */
export interface PeerRecord {
  id: string;
  displayName: string | null;
  device: { flag: string | null; name: string | null; version: unknown };
}

/** The requests of the SFU. The client responds once it has created the consumer. */
export const serverRequests = {
  newConsumer: v.object({
    id: v.string(),
    producerId: v.string(),
    peerId: v.string(),
    kind: MediaKind,
    /** Contains the key `share` if the stream is a share. */
    appData: v.nullish(v.record(v.string(), v.unknown()), {}),
    rtpParameters: RtpParameters,
  }),
};

/** The notifications of the SFU that the client handles. It ignores all others. */
export const notices = {
  newPeer: v.object({ id: v.string() }),
  peerClosed: v.object({ peerId: v.string() }),
  consumerClosed: v.object({ consumerId: v.string() }),
  /** The members who speak, the loudest first. */
  activeSpeaker: v.array(v.fallback(v.object({ peerId: v.string() }), { peerId: '' })),
  /** Status 0: no member subscribes to this producer. */
  subscribedStatus: v.object({ producerId: v.string(), subscribedStatus: v.number() }),
  /** The host has muted this member. */
  producerPaused: v.object({}),
  newPhone: v.object({ memid: v.string() }),
  /** Status 2: the member has hung up. */
  phoneStatus: v.object({ memid: v.string(), status: v.number() }),
  /** The SFU closes the room, and then the connection. */
  conferenceReleased: v.object({}),
};

type Outputs<Table extends Record<string, v.GenericSchema>> = {
  [Name in keyof Table]: v.InferOutput<Table[Name]>;
};
export type ServerRequests = Outputs<typeof serverRequests>;
export type Notices = Outputs<typeof notices>;
