import { signal } from '@preact/signals';
import { CpuUsage, type UploadQosModel } from '../../../api/records/qos';
import { unlessAborted } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Quality, Stream } from '../../../meeting/Quality';
import { unmeasured } from '../../../meeting/rules/quality';

const PERIOD_MS = 3000;
/** CPU and memory are measured only in every fourth period. */
const PERIODS_PER_USAGE = 4;

const MEDIA = ['audio', 'video', 'screen_share'] as const;
export type Media = (typeof MEDIA)[number];

const streams = (kind: Media): [received: Stream, sent: Stream] => [`${kind}_input`, `${kind}_output`];

/** Measures the values of the selected tab while the page is open. */
export class MeetingStatisticsViewModel {
  /** The index of the tab. 0 is the overview, and then the values of `MEDIA` follow. */
  readonly selected = signal(0);
  readonly usage = signal(CpuUsage.read({ meeting_avg_usage: '0.00 %' }));
  readonly #figures = new Map(MEDIA.flatMap(streams).map((stream) => [stream, signal(unmeasured)]));
  #ticks = 0;

  constructor(
    private readonly quality: Pick<Quality, 'measure' | 'measureCpu'>,
    private readonly abortSignal: AbortSignal,
  ) {
    void this.#measure();
    clock.every(PERIOD_MS, () => this.#tick(), abortSignal);
  }

  get kind(): Media | undefined {
    return MEDIA[this.selected.value - 1];
  }

  figures = (stream: Stream): UploadQosModel => this.#figures.get(stream)!.value;

  changeSwitchIndex = (index: number) => {
    this.selected.value = index;
    void this.#measure();
  };

  #tick() {
    this.#ticks++;
    if (this.kind || this.#ticks % PERIODS_PER_USAGE === 0) void this.#measure();
  }

  async #measure() {
    const kind = this.kind;
    if (!kind) {
      const usage = await unlessAborted(this.abortSignal, this.quality.measureCpu());
      if (usage) this.usage.value = usage;
      return;
    }
    for (const stream of streams(kind)) {
      const figures = await unlessAborted(this.abortSignal, this.quality.measure(stream));
      if (figures) this.#figures.get(stream)!.value = figures;
    }
  }
}
