/** One captured or received track. It plays and sends silence or black while it is not `enabled`. */
export declare class MediaStreamTrackNative {
  readonly id: string;
  readonly kind: 'audio' | 'video';
  readonly label: string;
  enabled: boolean;
  /** Gives the camera, microphone or screen back. */
  stop(): Promise<void>;
}

export interface MediaStreamNative {
  audioTracks: MediaStreamTrackNative[];
  videoTracks: MediaStreamTrackNative[];
}

export interface MediaDeviceInfo {
  deviceId: string;
  kind: 'audioinput' | 'audiooutput' | 'videoinput';
  label: string;
}

export declare const mediaDevices: {
  /** Both fail with "Unable to getUserMedia: ..." and "Unable to getDisplayMedia: ...". */
  getUserMedia(constraints: object): Promise<MediaStreamNative>;
  getDisplayMedia(constraints: object): Promise<MediaStreamNative>;
  enumerateDevices(): Promise<MediaDeviceInfo[]>;
  onDeviceChange(listener: () => void, signal?: AbortSignal): void;
  selectAudioOutput(deviceId: string): Promise<void>;
  selectedAudioOutput(): Promise<string>;
  setSpeakerphoneOn(on: boolean): Promise<void>;
  /** Captures with the other camera; the track stays the same. */
  switchCamera(track: MediaStreamTrackNative): Promise<boolean>;
};

/** One report of the browser's statistics: type "inbound-rtp", "candidate-pair" and so on, and its fields. */
export interface StatsReport {
  type: string;
  values: Record<string, unknown>;
}
