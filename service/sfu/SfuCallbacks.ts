import * as v from 'valibot';
import type { ProducerSource } from '../../src/sfu/Producer';
import { integer } from '../../src/sfu/records/fields';

/** Whether a member's camera, microphone and share are on, in the numbers of the media protocol. */
export const MediaStatus = v.partial(
  v.object({
    audio_type: integer,
    audio_status: integer,
    video_type: integer,
    video_status: integer,
    share_type: integer,
    share_status: integer,
  }),
);
export type MediaStatus = v.InferOutput<typeof MediaStatus>;

/** How the SFU notifies the meeting service, and asks it for permissions. */
export interface SfuCallbacks {
  joined(roomId: string, peerId: string): void;
  mediaStatus(roomId: string, peerId: string, status: MediaStatus): void;
  /** Returns whether the meeting's settings allow a peer to send this source. */
  mayPublish(roomId: string, peerId: string, source: ProducerSource): boolean;
  /** Returns whether the meeting's host has muted a peer that hasn't confirmed it yet. */
  isMutePending?(roomId: string, peerId: string): boolean;
  /** A peer has reported that its microphone is off. */
  confirmMute?(roomId: string, peerId: string): void;
  /** `status` is that of the client's "leave", or 0 if the client didn't reconnect. */
  left(roomId: string, peerId: string, status: number): void;
}
