import { randomBytes } from 'node:crypto';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** What a member's camera, microphone and share do, in the numbers of the media protocol. */
export interface MediaStatus {
  audio_status?: number;
  audio_type?: number;
  video_status?: number;
  video_type?: number;
  share_status?: number;
  share_type?: number;
}

/** What the SFU tells the rest of the service. */
export interface SfuHost {
  joined(roomId: string, peerId: string): void;
  mediaStatus(roomId: string, peerId: string, status: MediaStatus): void;
  /** `status` is that of the client's "leave", or 0 when its connection stayed lost. */
  left(roomId: string, peerId: string, status: number): void;
}

/** Signalling and media relay of all rooms; takes the upgrade requests below `/sfu/` of `server`. */
export class Sfu {
  #tickets = new Map<string, { roomId: string; peerId: string }>();

  constructor(
    private server: Server,
    protected host: SfuHost,
  ) {}

  /** The signalling address for one peer of one room; nobody else can use it. */
  address(roomId: string, peerId: string): string {
    const ticket = randomBytes(24).toString('base64url');
    this.#tickets.set(ticket, { roomId, peerId });
    return `ws://localhost:${(this.server.address() as AddressInfo).port}/sfu/${ticket}`;
  }

  /** Ends a peer's media and its connection: it was removed from the meeting. */
  removePeer(_roomId: string, _peerId: string) {}

  /** The meeting has ended: everybody is told and disconnected. */
  releaseRoom(_roomId: string) {}

  /** Drops a peer's frames and packets for some seconds, as a bad network does. */
  dropNetwork(_peerId: string, _seconds: number) {}

  async close(): Promise<void> {}
}
