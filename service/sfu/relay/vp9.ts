/** The position of a packet in the layers of a VP9 frame. */
export interface LayerPosition {
  spatial: number;
  startsKeyFrame: boolean;
  endsLayer: boolean;
}

/** Reads the VP9 payload descriptor: the flags I P L F B E V Z, the picture id, and the layer indices. */
export function layerPosition(payload: Buffer): LayerPosition {
  const [flags = 0, pictureId = 0] = payload;
  const has = (flag: number) => (flags & flag) !== 0;
  const layersAt = has(0x80) ? (pictureId & 0x80 ? 3 : 2) : 1;
  const spatial = has(0x20) ? ((payload[layersAt] ?? 0) >> 1) & 7 : 0;
  const startsKeyFrame = has(0x08) && spatial === 0 && !has(0x40);
  return { spatial, startsKeyFrame, endsLayer: has(0x04) };
}
