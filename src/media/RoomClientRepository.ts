import type { Engine, JoinMeetingOptions } from './Engine';
import type { Peer } from './Peer';
import { SubscribeType } from './protocol';
import { VideoViews } from './VideoViews';

export interface JoinMeetingParams {
  /** The meeting's uuid. */
  roomId: string;
  /** The own memid. */
  peerId: string;
  requestType: 'join' | 'create';
  /** The signalling address that the zone server named. */
  wssUrl: string;
  confType?: number;
  capacity?: number;
}

/** The address at which the SFU lets this member into the room. */
export function signallingUrl(params: JoinMeetingParams): string {
  const { roomId, peerId, requestType, wssUrl, confType, capacity } = params;
  const query = { roomId, peerId, request_type: requestType, conf_type: confType, capacity };
  const given = Object.entries(query).filter(([, value]) => value !== undefined && value !== null);
  return `${wssUrl}/?${given.map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`).join('&')}`;
}

/** The media room of one meeting: its engine, and whose pictures are on screen. */
export class RoomClientRepository {
  readonly cameraViews: VideoViews;
  readonly shareViews: VideoViews;

  constructor(readonly engine: Engine) {
    this.cameraViews = new VideoViews(engine, SubscribeType.camera);
    this.shareViews = new VideoViews(engine, SubscribeType.share);
  }

  joinMeetingWithParams(options: JoinMeetingOptions, params: JoinMeetingParams) {
    return this.engine.connect(signallingUrl(params), options);
  }

  getMember(peerId: string): Peer {
    return this.engine.remote.getMember(peerId);
  }
}
