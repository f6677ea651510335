import { Closable } from './Closable';
import type { SctpStreamParameters } from './records/transport';

/** What the SFU says of messages that it is ready to pass on ("newDataConsumer"). */
export interface OfferedData {
  id: string;
  dataProducerId: string;
  label: string;
  sctpStreamParameters: SctpStreamParameters;
  appData: Record<string, unknown>;
}

/** The messages of one remote sender: they come out of its `channel`. */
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
