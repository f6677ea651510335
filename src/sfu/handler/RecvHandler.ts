/*
 * Keeps the receiving connection in step with the SFU's description: each change builds a new
 * `RemoteSdp`, and one private method offers it to the browser and applies the answer. `remote` is
 * replaced only after the whole exchange succeeds, so a failed one leaves the old description as
 * the base for the next.
 */
import type { MediaKind, RtpParameters } from '../records/rtp';
import type { SctpParameters, SctpStreamParameters } from '../records/transport';
import { withStereo } from '../sdp/local';
import type { RemoteSdp } from '../sdp/RemoteSdp';
import { Handler } from './Handler';

export interface ReceiveOptions {
  trackId: string;
  kind: MediaKind;
  rtpParameters: RtpParameters;
}

/** Receives tracks. This class writes the SFU's SDP offer, and the browser answers it. */
export class RecvHandler extends Handler {
  #nextMid = 0;

  /**
   * Receives all streams in one negotiation, or throws and receives none. The result is `undefined` for a stream that
   * the browser can't decode.
   */
  async receive(options: ReceiveOptions[]): Promise<(RTCRtpTransceiver | undefined)[]> {
    // The counter isn't turned back after a failure, so no mid is used twice.
    const streams = options.map((stream) => ({ ...stream, mid: String(this.#nextMid++) }));
    await this.#negotiate(this.remote.withStreams(streams), (answer) => withStereo(answer, streams));
    const received = new Map(this.connection.getTransceivers().map((one) => [one.mid, one]));
    // A section that the browser rejected has no transceiver, so a second negotiation takes it out
    // of the offer.
    await this.stopReceiving(streams.map(({ mid }) => mid).filter((mid) => !received.has(mid)));
    return streams.map(({ mid }) => received.get(mid));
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
      // The SCTP section is negotiated once, and later channels share it.
      if (!this.remote.carriesData) await this.renegotiate(this.remote.withDataChannels(sctp));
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

  async #negotiate(remote: RemoteSdp, complete = (answer: string) => answer) {
    const { connection } = this;
    try {
      await connection.setRemoteDescription(remote.offer);
      const answer = await connection.createAnswer();
      const sdp = complete(answer.sdp!);
      // The SFU gets the fingerprint before the local answer starts ICE and DTLS. If this fails,
      // the rollback below still applies.
      await this.connectOnce(sdp, 'client');
      await connection.setLocalDescription({ type: 'answer', sdp });
      this.remote = remote;
    } catch (error) {
      if (connection.signalingState === 'have-remote-offer')
        await connection.setRemoteDescription({ type: 'rollback' });
      throw error;
    }
  }
}
