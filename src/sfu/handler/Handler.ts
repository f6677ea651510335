import type { DtlsParameters, IceParameters, TransportDescription } from '../records/transport';
import { extractDtlsParameters, parseSdp } from '../sdp/local';
import { RemoteSdp } from '../sdp/RemoteSdp';

export const CONFIGURATION: RTCConfiguration = {
  iceServers: [],
  bundlePolicy: 'max-bundle',
  rtcpMuxPolicy: 'require',
};

/**
 * One connection of the browser's engine, negotiated with an SFU that knows no SDP: its side is written here.
 * A step begins when the last has ended, and one that fails leaves everything as it was before.
 */
export abstract class Handler {
  readonly connection = new RTCPeerConnection(CONFIGURATION);
  /** Tells the SFU this side's certificate. */
  onConnect!: (dtlsParameters: DtlsParameters) => Promise<unknown>;
  protected remote: RemoteSdp;
  isConnected = false;

  constructor(description: TransportDescription) {
    this.remote = new RemoteSdp(description);
  }

  protected async connectOnce(sdp: string, role: 'client' | 'server') {
    if (this.isConnected) return;
    await this.onConnect({ ...extractDtlsParameters(parseSdp(sdp)), role });
    this.isConnected = true;
  }

  async restartIce(iceParameters: IceParameters) {
    const remote = this.remote.withIceParameters(iceParameters);
    if (this.isConnected) await this.renegotiate(remote);
    else this.remote = remote;
  }

  protected abstract renegotiate(remote: RemoteSdp): Promise<void>;
}
