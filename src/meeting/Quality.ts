import { DEVICE_TYPE } from '../api/meeting';
import { httpUploadUserQos } from '../api/qos';
import { CpuUsage, type UploadQosModel } from '../api/records/qos';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { getResourceUsage } from '../platform/resourceUsage';
import type { Consumer } from '../sfu/Consumer';
import type { Producer } from '../sfu/Producer';
import type { Meeting } from './Meeting';
import { qosRecord, sampleOf, unmeasured } from './rules/quality';

/** `input` is received, `output` sent. */
export type Stream = `${'audio' | 'video' | 'screen_share'}_${'input' | 'output'}`;

/** Connection quality, for the statistics page and for the upload to the service once a minute. */
export class Quality {
  /** The highest packet loss of each stream since it started. Missing before its first sample. */
  readonly #maxLoss = new Map<Stream, number>();
  #peakAppCpu = 0;
  #cpuUsage: CpuUsage = CpuUsage.read({});

  constructor(private readonly meeting: Meeting) {}

  /** Measures a stream. The first sample returns no values. */
  async measure(stream: Stream): Promise<UploadQosModel> {
    const source = this.#source(stream);
    const stats = source && (await this.meeting.roomClient.engine.getStats(source));
    if (!stats) {
      this.#maxLoss.delete(stream);
      return unmeasured;
    }
    const sample = sampleOf(stats.remote, [...stats.local.values()], stream.endsWith('output'));
    const previous = this.#maxLoss.get(stream);
    const maxLoss = previous === undefined || sample.lossRate > previous ? sample.lossRate : previous;
    this.#maxLoss.set(stream, maxLoss);
    return previous === undefined ? unmeasured : qosRecord(sample, maxLoss, !stream.startsWith('audio'));
  }

  /** Returns the previous values if the platform has no new ones. */
  async measureCpu(): Promise<CpuUsage> {
    const resource = await getResourceUsage().catch(() => undefined);
    if (!resource) return this.#cpuUsage;
    const { cpuInUseByApp, memoryInUseByApp, allMemory } = resource;
    this.#peakAppCpu = Math.max(this.#peakAppCpu, cpuInUseByApp ?? 0);
    const formatUsage = (usage: number) => (cpuInUseByApp === undefined ? '-' : `${usage.toFixed(2)} %`);
    this.#cpuUsage = {
      system_max_usage: '-',
      meeting_avg_usage: formatUsage(cpuInUseByApp ?? 0),
      meeting_max_usage: formatUsage(this.#peakAppCpu),
      meeting_min_usage: '-',
      memoryInUseByApp,
      allMemory,
    };
    return this.#cpuUsage;
  }

  async upload() {
    const { selfMember, uuid, signal } = this.meeting;
    const sample = {
      audio_output: await this.measure('audio_output'),
      video_output: await this.measure('video_output'),
      screen_share_output: await this.measure('screen_share_output'),
      audio_input: await this.measure('audio_input'),
      video_input: await this.measure('video_input'),
      screen_share_input: await this.measure('screen_share_input'),
      cpu_usage: await this.measureCpu(),
      update_time: String(clock.now()),
    };
    if (signal.aborted) return;
    void httpUploadUserQos({
      memid: selfMember.memid,
      conf_uuid: uuid,
      user_device: DEVICE_TYPE,
      ip_address: '-',
      location: '-',
      userid: selfMember.userid,
      username: selfMember.username,
      user_qos: [sample],
      version: AppConfig.version,
    });
  }

  /** The producer or consumer to measure. Of several received streams, it is the one in the main view. */
  #source(stream: Stream): Producer | Consumer | undefined {
    const { roomClient, members, own } = this.meeting;
    const { engine, cameraViews, shareViews } = roomClient;
    const { peers } = engine.remote;
    switch (stream) {
      case 'audio_output':
        return own.isOpenMic.value ? engine.own.cmic.value : undefined;
      case 'video_output':
        return engine.own.cwebcam.value;
      case 'screen_share_output':
        return engine.own.cscreen.value;
      case 'audio_input': {
        const speaker = peers.find(({ id }) => id === members.activeSpeakerId.value);
        return (speaker ?? peers.find(({ audioConsumer }) => audioConsumer.value))?.audioConsumer.value;
      }
      case 'video_input': {
        const shown = [...cameraViews.shown.value.keys()];
        const { memid } = members.mainMember.value;
        const seen = shown.includes(memid) ? memid : shown[0];
        return seen === undefined ? undefined : roomClient.getMember(seen).videoConsumer.value;
      }
      case 'screen_share_input': {
        const [seen] = shareViews.shown.value.keys();
        return seen === undefined ? undefined : roomClient.getMember(seen).screenConsumer.value;
      }
    }
  }
}
