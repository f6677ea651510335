/*
 * Checks the data that sets up a transport, from the ICE, DTLS and SCTP parameters to the
 * description that combines them. Each schema shares its name with the type inferred from it, so a
 * changed field changes both. `RemoteSdp` takes a parsed description and writes its values into
 * SDP. The producer's codec options are a plain interface, with no check at runtime.
 */
import * as v from 'valibot';
import { integer, optional, text } from './fields';

/** The SFU's JSON records about transports. The same format is used for reading and sending. */

export const IceParameters = v.object({ usernameFragment: text, password: text, iceLite: v.boolean() });
export type IceParameters = v.InferOutput<typeof IceParameters>;

/**
 * A candidate without `protocol` is read as "udp". A `tcpType` of `null` becomes `undefined`, so
 * `RemoteSdp` writes no "tcptype" for it.
 */
export const IceCandidate = v.object({
  foundation: v.optional(v.unknown()),
  priority: integer,
  ip: text,
  port: integer,
  type: v.picklist(['host', 'prflx', 'relay', 'srflx']),
  protocol: v.nullish(text, 'udp'),
  tcpType: optional(v.picklist(['active', 'passive', 'so'])),
});
export type IceCandidate = v.InferOutput<typeof IceCandidate>;

export const DtlsRole = v.picklist(['auto', 'client', 'server']);
export type DtlsRole = v.InferOutput<typeof DtlsRole>;

/**
 * Missing fingerprints become an empty list. If there are several, `RemoteSdp` writes only the
 * last.
 */
export const DtlsParameters = v.object({
  role: DtlsRole,
  fingerprints: v.nullish(v.array(v.object({ algorithm: text, value: text })), []),
});
export type DtlsParameters = v.InferOutput<typeof DtlsParameters>;

export const SctpParameters = v.object({ port: integer, OS: integer, MIS: integer, maxMessageSize: integer });
export type SctpParameters = v.InferOutput<typeof SctpParameters>;

export const SctpCapabilities = v.object({ numStreams: v.object({ OS: integer, MIS: integer }) });
export type SctpCapabilities = v.InferOutput<typeof SctpCapabilities>;

export const SctpStreamParameters = v.object({
  streamId: integer,
  ordered: optional(v.boolean()),
  maxRetransmits: optional(integer),
});
export type SctpStreamParameters = v.InferOutput<typeof SctpStreamParameters>;

/** The SFU's response to "createWebRtcTransport". */
export const TransportDescription = v.object({
  id: text,
  iceParameters: IceParameters,
  iceCandidates: v.array(IceCandidate),
  dtlsParameters: DtlsParameters,
  sctpParameters: optional(SctpParameters),
});
export type TransportDescription = v.InferOutput<typeof TransportDescription>;

/** The codec settings of a producer. */
export interface ProducerCodecOptions {
  opusStereo?: boolean;
  opusFec?: boolean;
  opusDtx?: boolean;
  videoGoogleStartBitrate?: number;
  videoGoogleMinBitrate?: number;
}
