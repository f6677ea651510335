import type { DtlsParameters, IceParameters, TransportDescription } from '../records/transport';
import { extractDtlsParameters, parseSdp } from '../sdp/local';
import { RemoteSdp } from '../sdp/RemoteSdp';

export const CONFIGURATION: RTCConfiguration = {
  iceServers: [],
  bundlePolicy: 'max-bundle',
  rtcpMuxPolicy: 'require',
};

/**
 * Negotiates one `RTCPeerConnection` with the SFU. The SFU doesn't use SDP, so the client writes the SFU's descriptions
 * itself. The caller runs one operation after the other. If one fails, the connection stays as it was before.
 */
export abstract class Handler {
  readonly connection = new RTCPeerConnection(CONFIGURATION);
  /** Sends the fingerprint of the browser's certificate to the SFU. */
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
