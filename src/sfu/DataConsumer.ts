import { Closable } from './Closable';
import type { SctpStreamParameters } from './records/transport';

/** A data channel that the SFU offers with "newDataConsumer". */
export interface OfferedData {
  id: string;
  dataProducerId: string;
  label: string;
  sctpStreamParameters: SctpStreamParameters;
  appData: Record<string, unknown>;
}

/** Receives the messages of a remote data producer through `channel`. */
export class DataConsumer extends Closable {
  readonly id;
  readonly dataProducerId;
  readonly appData;

  constructor(
    { id, dataProducerId, appData }: OfferedData,
    readonly channel: RTCDataChannel,
    abortSignal: AbortSignal,
  ) {
    super(abortSignal);
    this.id = id;
    this.dataProducerId = dataProducerId;
    this.appData = appData;
    channel.addEventListener('close', () => this.close());
  }

  protected release() {
    this.channel.close();
  }
}
