import * as v from 'valibot';
import type { ProducerSource } from '../../src/sfu/Producer';
import { integer } from '../../src/sfu/records/fields';

/** What a member's camera, microphone and share do, in the numbers of the media protocol. */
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

/** What the SFU tells the rest of the service. */
export interface SfuHost {
  joined(roomId: string, peerId: string): void;
  mediaStatus(roomId: string, peerId: string, status: MediaStatus): void;
  /** Whether a peer may turn this on. */
  mayPublish(roomId: string, peerId: string, source: ProducerSource): boolean;
  /** Whether the host has muted a peer that hasn't been silent since. */
  isToBeSilent?(roomId: string, peerId: string): boolean;
  /** A peer says itself that its microphone is off. */
  saysSilent?(roomId: string, peerId: string): void;
  /** `status` is that of the client's "leave", or 0 when its connection stayed lost. */
  left(roomId: string, peerId: string, status: number): void;
}
