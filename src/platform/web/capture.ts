export interface PictureSize {
  width: number;
  height: number;
  frameRate: number;
}

/**
 * Takes microphone, camera, screen or a chosen picture. `stop()` of the track gives it back.
 * A refusal fails with "Unable to getUserMedia: ..." or "Unable to getDisplayMedia: ...".
 */
export declare const capture: {
  microphone(deviceId?: string): Promise<MediaStreamTrack>;
  camera(
    size: PictureSize & { facingMode?: 'user' | 'environment'; deviceId?: string },
  ): Promise<MediaStreamTrack>;
  screen(size: PictureSize): Promise<MediaStreamTrack>;
  /** Lets the person choose a picture. */
  image(size: PictureSize): Promise<MediaStreamTrack>;
};
