/*
 * Tests the record schemas and the functions built on them without a connection or a mock. Small
 * valid records are spread into the inputs and changed, so that a schema has to reject them, fill
 * in defaults, or pass them on to a `write` function. The expected JSON is compared as a string,
 * which also fixes the key order and the `null` values. The last table covers the parsing of
 * scalability modes.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import {
  RtpCapabilities,
  RtpCodecCapability,
  RtpEncodingParameters,
  RtpParameters,
  scalabilityLayers,
  writeRtpCapabilities,
  writeRtpParameters,
} from './rtp';
import {
  DtlsParameters,
  IceCandidate,
  IceParameters,
  SctpParameters,
  TransportDescription,
} from './transport';

/**
 * `rtcpFeedback` is required in a capability, while `RtpCodecParameters` replaces a missing one
 * with an empty list.
 */
const opus = { kind: 'audio', mimeType: 'audio/opus', clockRate: 48000, parameters: {}, rtcpFeedback: [] };
const parameters = {
  codecs: [],
  headerExtensions: [],
  encodings: [],
  rtcp: { cname: 'c', reducedSize: true },
};
const candidate = { foundation: 'f', priority: 1, ip: '127.0.0.1', port: 5, type: 'host' };

test.each([
  ['a codec capability without feedback', RtpCodecCapability, { ...opus, rtcpFeedback: undefined }],
  ['a clock rate as string', RtpCodecCapability, { ...opus, clockRate: '48000' }],
  ['an extension without direction', RtpCapabilities, { codecs: [], headerExtensions: [{ kind: 'audio' }] }],
  ['a priority outside the table', RtpEncodingParameters, { priority: 'urgent' }],
  ['a string with a line break', RtpParameters, { ...parameters, mid: '1\r\na=x' }],
  ['a frame rate with a fraction', RtpEncodingParameters, { maxFramerate: 29.97 }],
  ['parameters without rtcp', RtpParameters, { ...parameters, rtcp: null }],
  ['a candidate without port', IceCandidate, { ...candidate, port: undefined }],
  ['a candidate of unknown type', IceCandidate, { ...candidate, type: 'carrier pigeon' }],
  ['a DTLS role outside the table', DtlsParameters, { role: 'boss' }],
  ['ICE parameters without iceLite', IceParameters, { usernameFragment: 'u', password: 'p' }],
  ['SCTP parameters without a size', SctpParameters, { port: 5000, OS: 1024, MIS: 1024 }],
  ['a transport without DTLS', TransportDescription, { id: 't', iceCandidates: [] }],
])('rejects %s', (_, schema, value) => {
  expect(v.safeParse(schema as v.GenericSchema, value).success).toBe(false);
});

test('adds default values for missing fields', () => {
  expect(v.parse(RtpCapabilities, { codecs: [], headerExtensions: [] }).fecMechanisms).toEqual([]);
  // `null` becomes `undefined` here, and `toEqual` ignores keys whose value is `undefined`. Only
  // the default for `active` remains.
  expect(v.parse(RtpEncodingParameters, { ssrc: null })).toEqual({ active: true });
  expect(v.parse(IceCandidate, candidate)).toEqual({ ...candidate, protocol: 'udp' });
  expect(v.parse(DtlsParameters, { role: 'auto' })).toEqual({ role: 'auto', fingerprints: [] });
});

test('writes all keys that the SFU expects', () => {
  const codec = {
    mimeType: 'audio/opus',
    payloadType: 100,
    clockRate: 48000,
    parameters: {},
    rtcpFeedback: [{ type: 'nack' }],
  };
  // The codec's feedback has no `parameter` and the encoding has no `active`, so the JSON below
  // also shows the defaults `""` and `true`. Encodings are written as parsed, without `null` for
  // their missing fields.
  const read = v.parse(RtpParameters, { ...parameters, codecs: [codec], encodings: [{ rtx: { ssrc: 12 } }] });
  expect(JSON.stringify(writeRtpParameters(read))).toBe(
    '{"mid":null,"codecs":[{"mimeType":"audio/opus","payloadType":100,"clockRate":48000,"channels":null,' +
      '"parameters":{},"rtcpFeedback":[{"type":"nack","parameter":""}]}],"headerExtensions":[],' +
      '"encodings":[{"active":true,"rtx":{"ssrc":12}}],"rtcp":{"cname":"c","reducedSize":true,"mux":null}}',
  );
  expect(
    Object.keys(writeRtpCapabilities(v.parse(RtpCapabilities, { codecs: [opus], headerExtensions: [] }))),
  ).toEqual(['codecs']);
});

// Text after the layer numbers is ignored, as in "S1T3_KEY". A number can't start with 0, so
// "S0T3" doesn't match at all, and its temporal count falls back to 1 too.
test.each([
  ['S3T3', 3, 3],
  ['L2T3', 2, 3],
  ['S1T3_KEY', 1, 3],
  ['L10T12', 10, 12],
  [undefined, 1, 1],
  ['S0T3', 1, 1],
  ['s3t3', 1, 1],
])('reads the layers of %s: %i spatial, %i temporal', (mode, spatial, temporal) => {
  expect(scalabilityLayers(mode)).toEqual({ spatial, temporal });
});
