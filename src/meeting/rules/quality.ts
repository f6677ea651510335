import type { UploadQosModel } from '../../api/records/qos';

type Report = Record<string, unknown>;

/** What was measured of one stream at one moment; the texts are those of the reports. */
export interface Sample {
  bitrate: string;
  /** The share of packets that were lost. */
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

/** A number that shows that it need not be a whole one. */
const decimal = (number: number) => (Number.isInteger(number) ? number.toFixed(1) : String(number));
const percent = (rate: number) => `${decimal(rate * 100)}%`;

/** Reads a sample from the SFU's reports and the browser's own. */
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
    // the browser's own is in seconds
    jitter: text(isSent ? jitter : Math.round(Number(stream.jitter ?? 0) * 1000)),
    rtt: Math.ceil((Number(pair.totalRoundTripTime) / Number(pair.responsesReceived)) * 1000) || 0,
    frameWidth: text(stream.frameWidth),
    frameHeight: text(stream.frameHeight),
    framesPerSecond: text(stream.framesPerSecond),
  };
}

/** The figures as people read them and the service stores them; `maxLoss` is the highest loss so far. */
export const figures = (sample: Sample, maxLoss: number, hasPicture: boolean): UploadQosModel => ({
  ...unmeasured,
  bitrate: `${(Number(sample.bitrate) / 8 / 1000).toFixed(2)} Kbps`,
  jitter: `${sample.jitter} ms`,
  latency: `${decimal(sample.rtt)} ms`,
  avg_loss: percent(sample.lossRate),
  max_loss: percent(maxLoss),
  ...(hasPicture && {
    resolution: `${sample.frameWidth}*${sample.frameHeight}`,
    frame_rate: `${sample.framesPerSecond} fps`,
  }),
});
