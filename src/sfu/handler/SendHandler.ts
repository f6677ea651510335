/*
 * Turns a track into a section of the browser's offer, answers it in the SFU's place, and derives
 * the parameters that the SFU needs from the same offer. Sending, stopping and ICE restarts share
 * one private negotiation, which takes a callback that maps the parsed offer to the next
 * `RemoteSdp` and a result. That description becomes current only when both the offer and the
 * answer have been applied.
 */
import type { SessionDescription } from 'sdp-transform';
import { answeredCodecs, offeredCodecs } from '../codecOptions';
import {
  type ExtendedRtpCapabilities,
  getSendingRemoteRtpParameters,
  getSendingRtpParameters,
  reduceCodecs,
} from '../ortc';
import type { MediaKind, RtpCodecCapability, RtpParameters } from '../records/rtp';
import type { IceParameters, ProducerCodecOptions, TransportDescription } from '../records/transport';
import { extensionsIn, getCname, parseSdp, withLayers } from '../sdp/local';
import type { RemoteSdp } from '../sdp/RemoteSdp';
import { type EncodingOptions, layersInOffer, sentEncodings, toBrowserEncoding } from './encodings';
import { Handler } from './Handler';

export interface SendOptions {
  track: MediaStreamTrack;
  encodings: EncodingOptions[];
  codecOptions?: ProducerCodecOptions;
  codec?: RtpCodecCapability;
}

/** Sends tracks. The browser makes the SDP offer, and this class writes the SFU's answer. */
export class SendHandler extends Handler {
  constructor(
    description: TransportDescription,
    private extended: ExtendedRtpCapabilities,
  ) {
    super(description);
  }

  /** Sends a track. Returns its sender, and the parameters for the "produce" request. */
  async send({ track, encodings, codecOptions, codec }: SendOptions) {
    const kind = track.kind as MediaKind;
    const offered = getSendingRtpParameters(kind, this.extended);
    const answered = getSendingRemoteRtpParameters(kind, this.extended);
    const codecs = offeredCodecs(reduceCodecs(offered.codecs, codec), codecOptions);
    // The same `codec` selects from both lists, which have the same order and payload types, so
    // the offer and the answer agree on one codec.
    const remoteCodecs = answeredCodecs(reduceCodecs(answered.codecs, codec), codecOptions);
    // Several encodings are simulcast and need names: three become r0, r1 and r2. A single one
    // gets none.
    const encodingOptions =
      encodings.length > 1 ? encodings.map((one, i) => ({ ...one, rid: `r${i}` })) : encodings;

    const { connection } = this;
    const sendEncodings = encodingOptions.map(toBrowserEncoding);
    const transceiver = connection.addTransceiver(track, { direction: 'sendonly', sendEncodings });
    try {
      // Read after `addTransceiver`, because the sender shows whether the browser accepted the
      // scalability mode.
      const layers = layersInOffer(transceiver.sender, encodingOptions, codecs[0]!.mimeType);
      const complete = (offer: string, { mid }: RtpParameters) => withLayers(offer, mid!, layers);
      const rtpParameters = await this.#negotiate(({ media }) => {
        // The new transceiver's section is recognized by a mid that the SFU's description doesn't
        // have yet.
        const index = media.findIndex(({ mid }) => !this.remote.has(mid!));
        const section = media[index]!;
        const remoteExtensions = extensionsIn(section, answered.headerExtensions);
        const sent: RtpParameters = {
          mid: section.mid,
          codecs,
          headerExtensions: extensionsIn(section, offered.headerExtensions),
          encodings: sentEncodings(section, encodingOptions, codecs[0]!.mimeType),
          rtcp: { ...offered.rtcp, cname: getCname(section) },
        };
        return [this.remote.withAnswer(index, section, remoteCodecs, remoteExtensions), sent];
      }, complete);
      return { sender: transceiver.sender, rtpParameters };
    } catch (error) {
      // Without this, the next offer would contain the failed track again.
      transceiver.stop();
      throw error;
    }
  }

  async stopSending(mid: string) {
    const transceiver = this.connection.getTransceivers().find((one) => one.mid === mid);
    if (!transceiver) throw new Error('associated RTCRtpTransceiver not found');
    await transceiver.sender.replaceTrack(null);
    transceiver.direction = 'inactive';
    await this.renegotiate(this.remote.without(mid));
  }

  override restartIce(iceParameters: IceParameters) {
    // Makes the next offer carry new ICE credentials, so it has to come before `super.restartIce`,
    // which creates that offer if connected.
    this.connection.restartIce();
    return super.restartIce(iceParameters);
  }

  protected renegotiate(remote: RemoteSdp) {
    return this.#negotiate(() => [remote, undefined]);
  }

  async #negotiate<Result>(
    answer: (offer: SessionDescription) => [RemoteSdp, Result],
    complete = (offer: string, _result: Result) => offer,
  ): Promise<Result> {
    const { connection } = this;
    try {
      const offer = await connection.createOffer();
      const [remote, result] = answer(parseSdp(offer.sdp!));
      // The SFU has to know the fingerprint before DTLS starts. Later negotiations skip this step.
      await this.connectOnce(offer.sdp!, 'server');
      // Layers are added only now, because the result holds the mid of the section to change.
      await connection.setLocalDescription({ type: 'offer', sdp: complete(offer.sdp!, result) });
      await connection.setRemoteDescription(remote.answer);
      this.remote = remote;
      return result;
    } catch (error) {
      if (connection.signalingState === 'have-local-offer')
        await connection.setLocalDescription({ type: 'rollback' });
      throw error;
    }
  }
}
