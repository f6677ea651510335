import { type SessionDescription, write } from 'sdp-transform';
import type { MediaKind, RtpParameters } from '../records/rtp';
import type { SctpParameters, SctpStreamParameters } from '../records/transport';
import { applyCodecParameters, parseSdp } from '../sdp/local';
import type { RemoteSdp } from '../sdp/RemoteSdp';
import { Handler } from './Handler';

export interface ReceiveOptions {
  trackId: string;
  kind: MediaKind;
  rtpParameters: RtpParameters;
}

/** Receives tracks: the SFU's offer is made up here, and the engine answers. */
export class RecvHandler extends Handler {
  #nextMid = 0;

  /** Receives all of them in one negotiation, or none. */
  async receive(options: ReceiveOptions[]): Promise<RTCRtpTransceiver[]> {
    const streams = options.map((stream) => ({
      ...stream,
      mid: stream.rtpParameters.mid ?? String(this.#nextMid++),
    }));
    const remote = streams.reduce((all, stream) => all.withStream(stream), this.remote);
    await this.#negotiate(remote, async (answer) => {
      for (const { mid, rtpParameters } of streams) {
        applyCodecParameters(rtpParameters, answer.media.find((section) => section.mid === mid)!);
      }
      await this.connectOnce(answer, 'client');
    });
    return streams.map(({ mid }) => this.transceiver(mid));
  }

  async receiveDataChannel(label: string, stream: SctpStreamParameters, sctp: SctpParameters) {
    const { streamId: id, ordered, maxRetransmits } = stream;
    const channel = this.connection.createDataChannel(label, {
      negotiated: true,
      id,
      ordered,
      maxRetransmits,
    });
    try {
      if (!this.remote.carriesData)
        await this.#negotiate(this.remote.withDataChannels(sctp), (answer) =>
          this.connectOnce(answer, 'client'),
        );
      return channel;
    } catch (error) {
      channel.close();
      throw error;
    }
  }

  async stopReceiving(mids: string[]) {
    const known = mids.filter(this.remote.has);
    if (known.length) await this.renegotiate(known.reduce((all, mid) => all.without(mid), this.remote));
  }

  protected renegotiate(remote: RemoteSdp) {
    return this.#negotiate(remote);
  }

  async #negotiate(remote: RemoteSdp, complete?: (answer: SessionDescription) => Promise<void>) {
    const { connection } = this;
    try {
      await connection.setRemoteDescription(remote.offer);
      const answer = await connection.createAnswer();
      if (complete) {
        const session = parseSdp(answer.sdp!);
        await complete(session);
        answer.sdp = write(session);
      }
      await connection.setLocalDescription(answer);
      this.remote = remote;
    } catch (error) {
      if (connection.signalingState === 'have-remote-offer')
        await connection.setRemoteDescription({ type: 'rollback' });
      throw error;
    }
  }
}
