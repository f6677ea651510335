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
