import type { UploadQosModel } from '../../api/records/qos';

type Report = Record<string, unknown>;

/** One measurement of a stream. Strings are copied from the SFU's statistics. */
export interface Sample {
  bitrate: string;
  /** The proportion of lost packets, from 0 to 1. */
  lossRate: number;
  jitter: string;
  rtt: number;
  frameWidth: string;
  frameHeight: string;
  framesPerSecond: string;
}

export const unmeasured: UploadQosModel = {
  avg_loss: '-',
  bitrate: '-',
  jitter: '-',
  latency: '-',
  max_loss: '-',
  frame_rate: '-',
  resolution: '-',
};

/** Writes whole numbers with one decimal place. */
const decimal = (number: number) => (Number.isInteger(number) ? number.toFixed(1) : String(number));
/** Rounded, because 0.07 * 100 is 7.000000000000001. */
const percent = (rate: number) => `${decimal(Math.round(rate * 100))}%`;

/** Reads a sample from the SFU's statistics (`remote`) and those of the browser (`local`). */
export function sampleOf(remote: unknown, local: Iterable<Report>, isSent: boolean): Sample {
  const inbound = (Array.isArray(remote) ? remote : []).filter(({ type }) =>
    String(type).startsWith('inbound'),
  );
  const { bitrate, packetsLost, packetCount, jitter }: Report = Object.assign({}, ...inbound);
  const reports = [...local];
  const stream = reports.find(({ type }) => type === (isSent ? 'outbound-rtp' : 'inbound-rtp')) ?? {};
  const pair = reports.filter(({ type }) => type === 'candidate-pair').pop() ?? {};
  const text = (value: unknown) => String(value ?? 0);
  return {
    bitrate: text(bitrate),
    lossRate: packetsLost && packetCount ? Number((Number(packetsLost) / Number(packetCount)).toFixed(2)) : 0,
    // the browser measures jitter in seconds
    jitter: text(isSent ? jitter : Math.round(Number(stream.jitter ?? 0) * 1000)),
    rtt: Math.ceil((Number(pair.totalRoundTripTime) / Number(pair.responsesReceived)) * 1000) || 0,
    frameWidth: text(stream.frameWidth),
    frameHeight: text(stream.frameHeight),
    framesPerSecond: text(stream.framesPerSecond),
  };
}

/** Formats a sample for the statistics page and the service. */
export const qosRecord = (sample: Sample, maxLoss: number, isVideo: boolean): UploadQosModel => ({
  ...unmeasured,
  bitrate: `${(Number(sample.bitrate) / 8 / 1000).toFixed(2)} Kbps`,
  jitter: `${sample.jitter} ms`,
  latency: `${decimal(sample.rtt)} ms`,
  avg_loss: percent(sample.lossRate),
  max_loss: percent(maxLoss),
  ...(isVideo && {
    resolution: `${sample.frameWidth}*${sample.frameHeight}`,
    frame_rate: `${sample.framesPerSecond} fps`,
  }),
});
