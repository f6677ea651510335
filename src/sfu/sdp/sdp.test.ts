/*
 * Checks SDP handling on plain text and plain values, without a peer connection. One parsed offer
 * feeds the tests that read codecs, SSRCs and DTLS values; other tests build a remote description
 * from made-up streams and search the text it writes, or compare changed answers, codec parameters
 * and encodings. `offer` and `fresh` are shared, so a test copies what it wants to vary and goes
 * on with the object that `withStreams` or `without` returns.
 */
import type { MediaDescription } from 'sdp-transform';
import { expect, test } from 'vitest';
import { answeredCodecs, offeredCodecs } from '../codecOptions';
import { sentEncodings, toBrowserEncoding } from '../handler/encodings';
import type { MediaKind, RtpParameters } from '../records/rtp';
import {
  extensionsIn,
  extractDtlsParameters,
  extractRtpCapabilities,
  getCname,
  getRtpEncodings,
  parseSdp,
  withLayers,
  withStereo,
} from './local';
import { RemoteSdp } from './RemoteSdp';

/**
 * Ends the last line with CRLF too, as SDP demands; the stereo test relies on it when it matches
 * the end of the text.
 */
const lines = (...text: string[]) => `${text.join('\r\n')}\r\n`;
const head = ['v=0', 'o=- 8403615332048243445 2 IN IP4 127.0.0.1', 's=-', 't=0 0'];

/**
 * Some lines are here to be ignored or reordered: the encrypted extension, feedback for payload
 * type 99 that has no codec, a second video section, and SSRC 3333 standing before the pair 1111
 * and 2222.
 */
const offer = parseSdp(
  lines(
    ...head,
    'a=fingerprint:sha-256 AA:BB',
    'm=audio 9 UDP/TLS/RTP/SAVPF 111 0',
    'a=ice-ufrag:1234',
    'a=mid:0',
    'a=setup:actpass',
    'a=extmap:1 urn:level',
    'a=extmap:2 urn:ietf:params:rtp-hdrext:encrypt urn:secret',
    'a=rtpmap:111 opus/48000/2',
    'a=rtcp-fb:111 transport-cc',
    'a=fmtp:111 minptime=10;useinbandfec=1',
    'a=rtpmap:0 PCMU/8000',
    'a=ssrc:3333 cname:123456',
    'a=ssrc:1111 cname:123456',
    'a=ssrc-group:FID 1111 2222',
    'a=ssrc:2222 cname:123456',
    'm=video 9 UDP/TLS/RTP/SAVPF 96 97',
    'a=mid:1',
    'a=rtpmap:96 H264/90000',
    'a=rtcp-fb:96 nack pli',
    'a=rtcp-fb:99 nack',
    'a=fmtp:96 packetization-mode=1;profile-level-id=420010',
    'a=rtpmap:97 rtx/90000',
    'a=fmtp:97 apt=96',
    'm=video 9 UDP/TLS/RTP/SAVPF 98',
    'a=mid:2',
    'a=rtpmap:98 VP8/90000',
  ),
);

test('reads codecs and header extensions from the first section of each kind', () => {
  const { codecs, headerExtensions } = extractRtpCapabilities(offer);
  // VP8 is absent because it stands only in the second video section. Numeric values become
  // numbers, while `profile-level-id` has to stay a string.
  expect(codecs.map((codec) => [codec.mimeType, codec.preferredPayloadType, codec.parameters])).toEqual([
    ['audio/opus', 111, { minptime: 10, useinbandfec: 1 }],
    ['audio/PCMU', 0, {}],
    ['video/H264', 96, { 'packetization-mode': 1, 'profile-level-id': '420010' }],
    ['video/rtx', 97, { apt: 96 }],
  ]);
  // `nack pli` is split into type and parameter, a missing parameter becomes an empty string, and
  // the line for type 99 is dropped.
  expect(codecs.map(({ rtcpFeedback }) => rtcpFeedback)).toEqual([
    [{ type: 'transport-cc', parameter: '' }],
    [],
    [{ type: 'nack', parameter: 'pli' }],
    [],
  ]);
  // An array here must also match in length, so this proves that the encrypted extension was left
  // out.
  expect(headerExtensions).toMatchObject([{ kind: 'audio', uri: 'urn:level', preferredId: 1 }]);
});

test('reads the SSRCs and the cname of a section', () => {
  const [audio, video] = offer.media as [MediaDescription, MediaDescription];
  expect(getCname(audio)).toBe('123456');
  // The FID pair comes first although 3333 is listed before it, and 2222 appears only as the `rtx`
  // of 1111, not as an encoding of its own.
  expect(getRtpEncodings(audio)).toEqual([
    { active: true, ssrc: 1111, rtx: { ssrc: 2222 } },
    { active: true, ssrc: 3333 },
  ]);
  expect(() => getRtpEncodings(video)).toThrow('no a=ssrc lines found');
  const ours = [
    { uri: 'urn:other', id: 7, parameters: {} },
    { uri: 'urn:level', id: 9, parameters: {} },
  ];
  // The id is that of the section, 1, not our 9; `urn:other` falls out because the section does
  // not have it.
  expect(extensionsIn(audio, ours)).toEqual([{ uri: 'urn:level', id: 1, parameters: {} }]);
});

// The first row changes nothing, so `actpass` gives `auto` and the fingerprint comes from the
// session. In the second, the fingerprint of the section wins over that of the session, and
// `passive` means the other side is the server.
test.each([
  ['the session', {}, 'auto', 'AA:BB'],
  ['the section', { setup: 'passive', fingerprint: { type: 'sha-256', hash: 'CC' } }, 'server', 'CC'],
])('reads the DTLS parameters of %s', (_, change, role, value) => {
  const [section, ...others] = offer.media as [MediaDescription];
  const changed = { ...offer, media: [{ ...section, ...change }, ...others] };
  expect(extractDtlsParameters(changed)).toEqual({ role, fingerprints: [{ algorithm: 'sha-256', value }] });
});

const transport = {
  iceParameters: { usernameFragment: 'user', password: 'secret', iceLite: true },
  iceCandidates: [1, 2].map(
    (port) => ({ priority: 1, ip: '127.0.0.1', port, type: 'host', protocol: 'udp' }) as const,
  ),
  dtlsParameters: {
    role: 'auto',
    fingerprints: [
      { algorithm: 'sha-256', value: 'AA' },
      { algorithm: 'sha-512', value: 'BB' },
    ],
  },
} as const;
const fresh = new RemoteSdp(transport as unknown as ConstructorParameters<typeof RemoteSdp>[0]);

/**
 * The RTX stream takes `ssrc + 1`, so streams put into one description need SSRCs at least two
 * apart.
 */
const stream = (mid: string, kind: MediaKind, ssrc: number) => {
  const codec = {
    mimeType: `${kind}/x`,
    payloadType: 100,
    clockRate: 90000,
    parameters: { a: 1 },
    rtcpFeedback: [],
  };
  const rtpParameters: RtpParameters = {
    codecs: [codec],
    headerExtensions: [],
    encodings: [{ active: true, ssrc, rtx: { ssrc: ssrc + 1 } }],
    rtcp: { cname: 'c', reducedSize: true },
  };
  return { mid, kind, trackId: `track${mid}`, rtpParameters };
};
/**
 * Reads the written text back, so that a test sees what a browser would parse. Port 0 marks a
 * section that is not in use.
 */
const sections = (remote: RemoteSdp) =>
  parseSdp(remote.offer.sdp).media.map(({ mid, port, type }) => [mid, port, type]);
const bundle = (remote: RemoteSdp) => /a=group:BUNDLE (.*)\r/.exec(remote.offer.sdp)?.[1];

test('writes the description of the SFU', () => {
  const { sdp } = fresh.withStreams([stream('0', 'video', 1)]).offer;
  // Each entry is compared with a whole line, so additional text at the end of one would fail the
  // test.
  for (const line of [
    'a=ice-lite',
    'a=fingerprint:sha-512 BB',
    'm=video 7 UDP/TLS/RTP/SAVPF 100',
    'a=fmtp:100 a=1',
    'a=ice-ufrag:user',
    'a=msid:c track0',
    'a=ssrc:2 cname:c',
    'a=ssrc-group:FID 1 2',
    'a=setup:actpass',
  ])
    expect(sdp.split('\r\n')).toContain(line);
  expect(sdp.match(/(?<=127.0.0.1 )\d typ/g)).toEqual(['1 typ', '2 typ']);
});

test('lets the browser find streams by SSRC only, also if they have no cname', () => {
  const video = stream('0', 'video', 1);
  video.rtpParameters.rtcp.cname = '';
  // With this extension the browser could assign packets by mid; the written description must
  // leave it out so that the SSRC decides.
  video.rtpParameters.headerExtensions = [
    { uri: 'urn:ietf:params:rtp-hdrext:sdes:mid', id: 1, encrypt: false, parameters: {} },
  ];
  const { sdp } = fresh.withStreams([video]).offer;
  expect(sdp).toContain('a=ssrc:1 cname:-');
  expect(sdp).not.toContain('a=extmap');
});

test('reuses the sections of ended streams, except for the first', () => {
  // The SSRCs are 0, 10 and 20, with 1, 11 and 21 for RTX.
  const three = fresh.withStreams(['0', '1', '2'].map((mid) => stream(mid, 'audio', Number(mid) * 10)));
  const ended = three.without('1').without('0');
  // Section 1 gets port 0 and leaves the bundle, but section 0 keeps its port and its place there
  // and loses only its SSRC lines.
  expect(sections(ended)).toEqual([
    ['0', 7, 'audio'],
    ['1', 0, 'audio'],
    ['2', 7, 'audio'],
  ]);
  expect(bundle(ended)).toBe('0 2');
  expect(ended.offer.sdp).not.toContain('a=ssrc:0 ');
  // The new stream takes over the free place in the middle, even with another kind, so the bundle
  // reads 0 3 2 and mid 1 no longer exists.
  const next = ended.withStreams([stream('3', 'video', 70)]);
  expect(sections(next)[1]).toEqual(['3', 7, 'video']);
  expect(bundle(next)).toBe('0 3 2');
  expect(() => next.without('1')).toThrow('no media section found with mid "1"');
  // SSRC 20 still belongs to the stream with mid 2.
  expect(() => next.withStreams([stream('4', 'video', 20)])).toThrow('ssrc 20 is in use');
});

test('adds the parameter "stereo" to the answer for a stereo stream', () => {
  const answer = lines(
    ...head,
    'm=audio 9 X 100',
    'a=mid:0',
    'a=fmtp:100 minptime=10',
    'm=audio 9 X 100',
    'a=mid:1',
    'a=fmtp:100 minptime=10',
  );
  const streams = ['0', '1'].map((mid) => stream(mid, 'audio', 1));
  // Neither stream has `sprop-stereo` yet, so the answer must come back unchanged.
  expect(withStereo(answer, streams)).toBe(answer);
  streams[1]!.rtpParameters.codecs[0] = {
    ...streams[1]!.rtpParameters.codecs[0]!,
    mimeType: 'audio/opus',
    parameters: { 'sprop-stereo': 1 },
  };
  // The pattern is anchored at the end, so only the second section may change. Both use payload
  // type 100, so the stream has to be matched by section, not by payload type.
  expect(withStereo(answer, streams)).toBe(answer.replace(/10\r\n$/, '10;stereo=1\r\n'));
});

test('adds codec options to the parameters for the SFU and for the browser', () => {
  const opus = {
    mimeType: 'audio/opus',
    payloadType: 1,
    clockRate: 48000,
    parameters: { minptime: 10 },
    rtcpFeedback: [],
  };
  const vp8 = { ...opus, mimeType: 'video/VP8', parameters: {} };
  const options = { opusStereo: true, opusFec: true, videoGoogleStartBitrate: 1000 };
  const parametersOf = (codecs: { parameters: object }[]) => codecs.map(({ parameters }) => parameters);
  // What we send is announced as `sprop-stereo`, what the answer asks for as `stereo`; the start
  // bitrate goes only into the answer and only to the video codec.
  expect(parametersOf(offeredCodecs([opus, vp8], options))).toEqual([
    { minptime: 10, 'sprop-stereo': 1, useinbandfec: 1 },
    {},
  ]);
  expect(parametersOf(answeredCodecs([opus, vp8], options))).toEqual([
    { minptime: 10, stereo: 1, useinbandfec: 1 },
    { 'x-google-start-bitrate': 1000 },
  ]);
});

test('converts scalability modes for the browser, but not for the SFU', () => {
  const modes = ['S3T3', 'S1T3_KEY', undefined].map((scalabilityMode) =>
    toBrowserEncoding({ scalabilityMode, dtx: true }),
  );
  // `S3T3` becomes `L3T3_KEY` and `S1T3_KEY` becomes `L1T3`; without a mode the key is missing,
  // and `dtx` is dropped in all three.
  expect(modes).toEqual([{ scalabilityMode: 'L3T3_KEY' }, { scalabilityMode: 'L1T3' }, {}]);
  const [audio] = offer.media as [MediaDescription];
  expect(sentEncodings(audio, [{ scalabilityMode: 'S3T3' }], 'video/VP9')[0]).toEqual({
    active: true,
    ssrc: 1111,
    rtx: { ssrc: 2222 },
    scalabilityMode: 'S3T3',
  });
  // Encodings with a `rid` take no SSRC from the section, and one without a mode is reported as
  // `S1T3`.
  expect(sentEncodings(audio, [{ rid: 'r0' }, { rid: 'r1' }], 'video/VP8')).toEqual([
    { active: true, rid: 'r0', scalabilityMode: 'S1T3' },
    { active: true, rid: 'r1', scalabilityMode: 'S1T3' },
  ]);
});

test('adds three layers to the offer if the browser ignores `scalabilityMode`', () => {
  const about = (ssrc: number) => [`a=ssrc:${ssrc} cname:c`, `a=ssrc:${ssrc} msid:s t`];
  const sections = (...sources: string[]) =>
    ['v=0', 'm=audio 9 X 1', 'a=mid:0', ...about(7), 'm=video 9 X 2', 'a=mid:1', ...sources, ''].join('\r\n');
  const one = sections('a=ssrc-group:FID 100 200', ...about(100), ...about(200));
  // The additional layers count up from the existing SSRCs: 100 leads to 101 and 102, its RTX 200
  // to 201 and 202, each pair with its own FID group. The audio section in front must stay as it
  // is.
  const three = sections(
    'a=ssrc-group:SIM 100 101 102',
    ...[100, 101, 102].flatMap(about),
    ...[0, 1, 2].flatMap((i) => [...about(200 + i), `a=ssrc-group:FID ${100 + i} ${200 + i}`]),
  );
  expect(withLayers(one, '1', 3)).toBe(three);
  expect(withLayers(one, '1', 1)).toBe(one);
});
