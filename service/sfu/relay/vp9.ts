/** Where a packet stands in the layers of a VP9 picture. */
export interface LayerPosition {
  spatial: number;
  startsPicture: boolean;
  /** From here on a receiver can decode without what came before. */
  startsKeyPicture: boolean;
  endsLayer: boolean;
}

/** Reads the first bytes of a VP9 payload: flags I P L F B E V Z, picture id, layers. */
export function layerPosition(payload: Buffer): LayerPosition {
  const [flags = 0, pictureId = 0] = payload;
  const has = (flag: number) => (flags & flag) !== 0;
  const layersAt = has(0x80) ? (pictureId & 0x80 ? 3 : 2) : 1;
  const spatial = has(0x20) ? ((payload[layersAt] ?? 0) >> 1) & 7 : 0;
  const startsPicture = has(0x08) && spatial === 0;
  return { spatial, startsPicture, startsKeyPicture: startsPicture && !has(0x40), endsLayer: has(0x04) };
}
