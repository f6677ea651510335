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

/** The subprotocol of the signalling socket. Every frame is one JSON text. */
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

/** Answers nothing for a text that is no frame; whatever is not plainly a success is a refusal. */
export function readFrame(text: unknown): Frame | undefined {
  const read = v.safeParse(v.pipe(v.string(), v.parseJson(), frameSchema), text);
  return read.success ? read.output : undefined;
}

/** The `status` of the SFU's "leave", and what follows from it. */
export enum LeaveType {
  end = 0,
  leave = 2,
  removed = 3,
  toWaitingRoom = 5,
  betweenGroups = 8,
}

/** What a share shows. */
export enum ShareType {
  screen = 2,
  /** Such as those of the whiteboard. */
  pictures = 3,
}

/** `MediaStatus` tells the service, and through it the members, what is on. */
export type AudioStatus = { audio_type: 1; audio_status: DeviceStatus };
export type VideoStatus = { video_type: 1; video_status: DeviceStatus };
export type ShareStatus = { share_type: ShareType; share_status: 1 } | { share_type: 0; share_status: 0 };

export type ProducerAppData =
  | { source: 'mic'; mediaStatus: AudioStatus }
  | { source: 'webcam'; mediaStatus: VideoStatus }
  | { share: true; fromDevice: 'MOBILE'; mediaStatus: ShareStatus };

/** What is said of each source once it is off. */
export const off = {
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

interface Ending {
  data: { producerId: string; appData: { mediaStatus: AudioStatus | VideoStatus | ShareStatus } };
  /** A status other than 0 is a refusal. */
  answer: { status?: number };
}

type Nothing = Record<string, never>;

/** What the client asks of the SFU. Every request carries a `sid` of its own in its data as well. */
export interface ClientRequests {
  getRouterRtpCapabilities: { data: Nothing; answer: RtpCapabilities };
  createWebRtcTransport: {
    data: { forceTcp: false; producing: boolean; consuming: boolean; sctpCapabilities: SctpCapabilities };
    answer: TransportDescription;
  };
  connectWebRtcTransport: { data: { transportId: string; dtlsParameters: DtlsParameters }; answer: unknown };
  join: {
    data: {
      displayName: string;
      device: { name: string };
      appData: { mediaStatus: AudioStatus & VideoStatus };
      rtpCapabilities: ReturnType<typeof writeRtpCapabilities>;
      sctpCapabilities: SctpCapabilities;
    };
    answer: { peers: PeerRecord[] };
  };
  produce: {
    data: {
      transportId: string;
      kind: MediaKind;
      rtpParameters: ReturnType<typeof writeRtpParameters>;
      appData: ProducerAppData;
    };
    answer: { id: string };
  };
  pauseProducer: Ending;
  resumeProducer: { data: { producerId: string; appData: { mediaStatus: AudioStatus } }; answer: unknown };
  closeProducer: Ending;
  subscribeProduce: { data: Subscription & { spatialLayer: number }; answer: { result?: number } };
  unsubscribeProduce: { data: Subscription; answer: { result?: number } };
  setConsumerPreferredLayers: {
    data: { consumerId: string; spatialLayer: number; temporalLayer: 2 };
    answer: unknown;
  };
  getProducerStats: { data: { producerId: string }; answer: StreamStats[] };
  getConsumerStats: { data: { consumerId: string }; answer: StreamStats[] };
  restartIce: { data: { transportId: string }; answer: IceParameters };
  changeDisplayName: { data: { displayName: string }; answer: unknown };
  leave: { data: { status: LeaveType }; answer: unknown };
}

/** How the SFU sends or receives one stream; bits a second, and packets since its beginning. */
export interface StreamStats {
  type: string;
  bitrate: number;
  packetsLost: number;
  packetCount: number;
  jitter?: number;
}

/** One remote participant as the SFU names it; `id` is the member's memid. */
export interface PeerRecord {
  id: string;
  displayName: string | null;
  device: { flag: string | null; name: string | null; version: unknown };
}

/** What the SFU asks of the client: accepted once the consumer exists, and not before. */
export const serverRequests = {
  newConsumer: v.object({
    id: v.string(),
    producerId: v.string(),
    peerId: v.string(),
    kind: MediaKind,
    /** The key `share` marks a shared screen. */
    appData: v.nullish(v.record(v.string(), v.unknown()), {}),
    rtpParameters: RtpParameters,
  }),
};

/** The notifications that change something at the client; it ignores all others. */
export const notices = {
  newPeer: v.object({ id: v.string() }),
  peerClosed: v.object({ peerId: v.string() }),
  consumerClosed: v.object({ consumerId: v.string() }),
  /** Who speaks, the loudest first. */
  activeSpeaker: v.array(v.fallback(v.object({ peerId: v.string() }), { peerId: '' })),
  /** Status 0: nobody watches this producer. */
  subscribedStatus: v.object({ producerId: v.string(), subscribedStatus: v.number() }),
  /** Mutes the own microphone. */
  producerPaused: v.object({}),
  newPhone: v.object({ memid: v.string() }),
  /** Status 2: that member has gone. */
  phoneStatus: v.object({ memid: v.string(), status: v.number() }),
  /** The meeting is over: the loss of the connection that follows is no accident. */
  conferenceReleased: v.object({}),
};

type Outputs<Table extends Record<string, v.GenericSchema>> = {
  [Name in keyof Table]: v.InferOutput<Table[Name]>;
};
export type ServerRequests = Outputs<typeof serverRequests>;
export type Notices = Outputs<typeof notices>;
