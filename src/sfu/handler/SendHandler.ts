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
import { type EncodingWish, forEngine, sentEncodings, unknownLayers } from './encodings';
import { Handler } from './Handler';

export interface SendOptions {
  track: MediaStreamTrack;
  encodings: EncodingWish[];
  codecOptions?: ProducerCodecOptions;
  codec?: RtpCodecCapability;
}

/** Sends tracks: the engine offers, and the SFU's answer is made up here. */
export class SendHandler extends Handler {
  constructor(
    description: TransportDescription,
    private extended: ExtendedRtpCapabilities,
  ) {
    super(description);
  }

  /** Answers who sends and what the SFU is to know of it. */
  async send({ track, encodings, codecOptions, codec }: SendOptions) {
    const kind = track.kind as MediaKind;
    const offered = getSendingRtpParameters(kind, this.extended);
    const answered = getSendingRemoteRtpParameters(kind, this.extended);
    const codecs = offeredCodecs(reduceCodecs(offered.codecs, codec), codecOptions);
    const theirCodecs = answeredCodecs(reduceCodecs(answered.codecs, codec), codecOptions);
    const wishes = encodings.length > 1 ? encodings.map((wish, i) => ({ ...wish, rid: `r${i}` })) : encodings;

    const { connection } = this;
    const sendEncodings = wishes.map(forEngine);
    const transceiver = connection.addTransceiver(track, { direction: 'sendonly', sendEncodings });
    try {
      const layers = unknownLayers(transceiver.sender, wishes, codecs[0]!.mimeType);
      const complete = (offer: string, { mid }: RtpParameters) => withLayers(offer, mid!, layers);
      const rtpParameters = await this.#negotiate(({ media }) => {
        const index = media.findIndex(({ mid }) => !this.remote.has(mid!));
        const section = media[index]!;
        const theirExtensions = extensionsIn(section, answered.headerExtensions);
        const sent: RtpParameters = {
          mid: section.mid,
          codecs,
          headerExtensions: extensionsIn(section, offered.headerExtensions),
          encodings: sentEncodings(section, wishes, codecs[0]!.mimeType),
          rtcp: { ...offered.rtcp, cname: getCname(section) },
        };
        return [this.remote.withAnswer(index, section, theirCodecs, theirExtensions), sent];
      }, complete);
      return { sender: transceiver.sender, rtpParameters };
    } catch (error) {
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
    this.connection.restartIce();
    return super.restartIce(iceParameters);
  }

  protected renegotiate(remote: RemoteSdp) {
    return this.#negotiate(() => [remote, undefined]);
  }

  async #negotiate<Made>(
    answer: (offer: SessionDescription) => [RemoteSdp, Made],
    complete = (offer: string, _made: Made) => offer,
  ): Promise<Made> {
    const { connection } = this;
    try {
      const offer = await connection.createOffer();
      const [remote, made] = answer(parseSdp(offer.sdp!));
      await this.connectOnce(offer.sdp!, 'server');
      await connection.setLocalDescription({ type: 'offer', sdp: complete(offer.sdp!, made) });
      await connection.setRemoteDescription(remote.answer);
      this.remote = remote;
      return made;
    } catch (error) {
      if (connection.signalingState === 'have-local-offer')
        await connection.setLocalDescription({ type: 'rollback' });
      throw error;
    }
  }
}
