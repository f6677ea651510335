import type { Engine, JoinMeetingOptions } from './Engine';
import type { Peer } from './Peer';
import { SubscribeType } from './protocol';
import { VideoViews } from './VideoViews';

export interface JoinMeetingParams {
  /** The meeting's uuid. */
  roomId: string;
  /** The user's memid. */
  peerId: string;
  requestType: 'join' | 'create';
  /** The signalling URL, as the zone server returned it. */
  wssUrl: string;
  confType?: number;
  capacity?: number;
}

/** Returns the signalling URL with the parameters that the SFU needs to admit this member. */
export function signallingUrl(params: JoinMeetingParams): string {
  const { roomId, peerId, requestType, wssUrl, confType, capacity } = params;
  const query = { roomId, peerId, request_type: requestType, conf_type: confType, capacity };
  const given = Object.entries(query).filter(([, value]) => value !== undefined && value !== null);
  return `${wssUrl}/?${given.map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`).join('&')}`;
}

/** The client's place in the media room of a meeting: the engine, and the subscriptions to other members' video. */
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
