/*
 * Tests the negotiation of codecs and header extensions, and the validation that runs before it.
 * Small factories build codecs, feedback and extensions; `capabilities` validates them, and
 * `extended` combines a browser's and a router's set. The tests then look at what the combination
 * yields for each direction. Where payload types differ between the sides, a mix-up of the two
 * shows in the result.
 */
import { describe, expect, test } from 'vitest';
import { validateRtpCapabilities, validateRtpParameters, validateSctpStreamParameters } from './checks';
import * as ortc from './ortc';
import type { RtpCapabilities, RtpCodecCapability, RtpHeaderExtension, RtpParameters } from './records/rtp';

const TRANSPORT_CC = 'http://www.ietf.org/id/draft-holmer-rmcat-transport-wide-cc-extensions-01';
const ABS_SEND_TIME = 'http://www.webrtc.org/experiments/rtp-hdrext/abs-send-time';

const feedback = (...types: string[]) =>
  types.map((text) => {
    // "nack pli" gives the type "nack" and the parameter "pli"; a text without a space gives an
    // empty parameter.
    const [type = '', parameter = ''] = text.split(' ');
    return { type, parameter };
  });

/**
 * Audio gets 48000 Hz and two channels, video 90000 Hz and no channels, so two codecs made with
 * the same type differ only in what a test passes.
 */
const codec = (
  mimeType: string,
  preferredPayloadType: number,
  parameters: Record<string, unknown> = {},
  rtcpFeedback = feedback(),
): RtpCodecCapability => ({
  kind: mimeType.startsWith('audio') ? 'audio' : 'video',
  mimeType,
  preferredPayloadType,
  clockRate: mimeType.startsWith('audio') ? 48000 : 90000,
  channels: mimeType.startsWith('audio') ? 2 : undefined,
  parameters,
  rtcpFeedback,
});

const extension = (uri: string, preferredId: number, direction = 'sendrecv') =>
  ({ kind: 'video', uri, preferredId, direction }) as RtpHeaderExtension;

/**
 * Runs the real validation, since `ortc.ts` reads fields such as `channels` and `preferredEncrypt`
 * without defaults of its own.
 */
const capabilities = (
  codecs: RtpCodecCapability[],
  headerExtensions: RtpHeaderExtension[] = [],
): RtpCapabilities => validateRtpCapabilities({ codecs, headerExtensions, fecMechanisms: [] });

const extended = (local: RtpCodecCapability[], router: RtpCodecCapability[]) =>
  ortc.getExtendedRtpCapabilities(capabilities(local), capabilities(router));

describe('the common capabilities', () => {
  // The two lists differ in order, in the payload type of VP8 and in the spelling of its name.
  // Each `rtx` codec points with `apt` to the codec it repeats.
  const local = [codec('video/VP8', 96), codec('video/rtx', 97, { apt: 96 }), codec('audio/opus', 111)];
  const router = [codec('audio/opus', 111), codec('video/vp8', 101), codec('video/rtx', 102, { apt: 101 })];

  test('contains the common codecs in the order of the SFU, with the payload types of both sides', () => {
    const { codecs } = extended(local, router);
    expect(codecs).toMatchObject([
      { mimeType: 'audio/opus', localPayloadType: 111, remotePayloadType: 111 },
      { localPayloadType: 96, remotePayloadType: 101, localRtxPayloadType: 97, remoteRtxPayloadType: 102 },
    ]);
  });

  test('receives with the payload types of the SFU, and sends with those of the browser', () => {
    const both = extended(local, router);
    // VP8 appears under the SFU's 101, and its retransmission codec has to refer to 101 as well,
    // not to the browser's 96.
    const received = ortc.getRecvRtpCapabilities(both).codecs;
    expect(received.map((c) => [c.mimeType, c.preferredPayloadType, c.parameters])).toEqual([
      ['audio/opus', 111, {}],
      ['video/VP8', 101, {}],
      ['video/rtx', 102, { apt: 101 }],
    ]);
    const sent = ortc.getSendingRtpParameters('video', both).codecs;
    expect(sent.map((c) => [c.mimeType, c.payloadType, c.parameters])).toEqual([
      ['video/VP8', 96, {}],
      ['video/rtx', 97, { apt: 96 }],
    ]);
  });

  test('uses retransmission only if both sides support it', () => {
    // Cuts off the router's rtx codec. The browser still has one, but opus and VP8 remain alone.
    const both = extended(local, router.slice(0, 2));
    expect(ortc.getRecvRtpCapabilities(both).codecs).toHaveLength(2);
    expect(ortc.getSendingRtpParameters('video', both).codecs).toHaveLength(1);
  });

  test.each([
    [
      'rejects VP9 of another profile',
      codec('video/VP9', 98),
      codec('video/VP9', 98, { 'profile-id': 2 }),
      false,
    ],
    [
      'accepts VP9 of profile 0, which is the default',
      codec('video/VP9', 98, { 'profile-id': 0 }),
      codec('video/VP9', 98),
      true,
    ],
    [
      'rejects H264 of another packetization mode',
      codec('video/H264', 98, { 'packetization-mode': 1 }),
      codec('video/H264', 98),
      false,
    ],
    [
      'accepts H264 of the same profile',
      codec('video/H264', 98),
      codec('video/H264', 98, { 'profile-level-id': '42e028' }),
      true,
    ],
    [
      'rejects another clock rate',
      codec('audio/opus', 98),
      { ...codec('audio/opus', 98), clockRate: 8000 },
      false,
    ],
  ])('%s', (_, ours, theirs, matches) => {
    // Both sides use payload type 98, so only the type, clock rate or parameters can decide. An
    // H.264 codec without an id counts as 42e01f, which has the same profile as 42e028.
    expect(extended([ours], [theirs]).codecs).toHaveLength(matches ? 1 : 0);
  });

  test('uses the lower H264 level of both sides', () => {
    const [both] = extended(
      [codec('video/H264', 98, { 'profile-level-id': '42e01f' })],
      [codec('video/H264', 99, { 'profile-level-id': '42e028' })],
    ).codecs;
    // Level 1f (3.1) is below 28 (4.0), and neither side allows asymmetric levels, so both sets
    // get 42e01f.
    expect(both?.localParameters).toEqual({ 'profile-level-id': '42e01f' });
    expect(both?.remoteParameters).toEqual({ 'profile-level-id': '42e01f' });
  });

  test('reverses the direction of header extensions', () => {
    const ours = capabilities(
      [codec('video/VP8', 96)],
      [extension('a', 1), extension('b', 2), extension('x', 3)],
    );
    // The SFU only receives "b", so the client sends it with its own id 2; the SFU only sends "a",
    // so the client receives it with the SFU's id 11. "x" and "y" exist on one side only and drop
    // out.
    const theirs = capabilities(
      [codec('video/VP8', 101)],
      [extension('b', 12, 'recvonly'), extension('a', 11, 'sendonly'), extension('y', 13)],
    );
    const both = ortc.getExtendedRtpCapabilities(ours, theirs);
    expect(ortc.getSendingRtpParameters('video', both).headerExtensions).toMatchObject([{ uri: 'b', id: 2 }]);
    expect(ortc.getRecvRtpCapabilities(both).headerExtensions).toMatchObject([{ uri: 'a', preferredId: 11 }]);
  });

  test.each([
    [
      [TRANSPORT_CC, ABS_SEND_TIME],
      ['nack', 'transport-cc'],
    ],
    [[ABS_SEND_TIME], ['nack', 'goog-remb']],
    [[], ['nack']],
  ])('uses at most one kind of congestion control (case %#)', (uris, types) => {
    // Both sides support all three kinds of feedback, so the extensions alone decide which ones
    // the answer keeps.
    const all = feedback('nack', 'transport-cc', 'goog-remb');
    const side = capabilities(
      [codec('video/VP8', 96, {}, all)],
      uris.map((uri, i) => extension(uri, i + 1)),
    );
    const both = ortc.getExtendedRtpCapabilities(side, side);
    const answered = ortc.getSendingRemoteRtpParameters('video', both).codecs[0]?.rtcpFeedback;
    expect(answered?.map(({ type }) => type)).toEqual(types);
    // The browser's own offer isn't reduced; the choice is made in the answer.
    expect(ortc.getSendingRtpParameters('video', both).codecs[0]?.rtcpFeedback).toEqual(all);
  });
});

test('sends with the first codec, or with the requested one', () => {
  // VP9 comes without a retransmission codec, so it is returned alone when requested.
  const router = [codec('video/VP8', 96), codec('video/rtx', 97, { apt: 96 }), codec('video/VP9', 98)];
  const { codecs } = ortc.getSendingRtpParameters('video', extended(router, router));
  const names = (requested?: RtpCodecCapability) =>
    ortc.reduceCodecs(codecs, requested).map((c) => c.mimeType);
  expect(names()).toEqual(['video/VP8', 'video/rtx']);
  // The name is compared without regard to case, and the payload type 0 is ignored.
  expect(names(codec('video/vp9', 0))).toEqual(['video/VP9']);
  expect(() => names(codec('video/AV1', 0))).toThrow('no matching codec found');
});

describe('the checks', () => {
  // Payload type 101 is the SFU's number for VP8 in the last test, where the browser uses 96.
  const stream: RtpParameters = {
    codecs: [
      {
        mimeType: 'video/VP8',
        payloadType: 101,
        clockRate: 90000,
        channels: 2,
        parameters: {},
        rtcpFeedback: [],
      },
    ],
    headerExtensions: [],
    encodings: [{ active: true, ssrc: 1 }],
    rtcp: { cname: 'c', reducedSize: true },
  };

  test('validation adds default values', () => {
    const { codecs, headerExtensions } = capabilities(
      [
        { ...codec('audio/opus', 1, { a: null }), channels: undefined },
        { ...codec('video/VP8', 2), channels: 2 },
      ],
      [extension('a', 1)],
    );
    // A parameter of `null` becomes an empty string, audio without channels gets one, and video
    // loses the two it was given.
    expect(codecs).toMatchObject([{ channels: 1, parameters: { a: '' } }, { channels: undefined }]);
    expect(headerExtensions).toMatchObject([{ preferredEncrypt: false }]);
    expect(validateRtpParameters(stream)).toMatchObject({ encodings: [{ dtx: false }] });
  });

  // Each case is a function, so that the error occurs inside `expect` and not while the table is
  // built.
  test.each([
    [() => capabilities([codec('', 1)]), 'missing codec.mimeType'],
    [() => capabilities([codec('text/html', 1)]), 'invalid codec.mimeType'],
    [() => capabilities([codec('audio/opus', 1, { a: 1.5 })]), 'invalid codec parameter [key:as, value:1.5'],
    [() => capabilities([codec('video/rtx', 1, { apt: '96' })]), 'invalid codec apt parameter'],
    [() => capabilities([codec('audio/opus', 1, {}, [{ type: '', parameter: '' }])]), 'missing fb.type'],
    [() => capabilities([], [extension('', 1)]), 'missing ext.uri'],
    [
      () => validateRtpParameters({ ...stream, encodings: [{ active: true, rtx: {} }] }),
      'missing encoding.rtx.ssrc',
    ],
    [
      () => validateSctpStreamParameters({ streamId: 1, ordered: true, maxRetransmits: 3 }),
      'cannot be ordered with maxPacketLifeTime or maxRetransmits',
    ],
  ])('validation names the invalid field (case %#)', (check, text) => {
    expect(check).toThrow(text);
  });

  // `maxRetransmits` alone makes a stream unordered; with an explicit `ordered: true` it is
  // rejected, as the table above shows.
  test.each([
    [{ maxRetransmits: 3 }, false],
    [{ ordered: false, maxRetransmits: 3 }, false],
    [{}, true],
  ])('a data stream of %j is ordered: %s', (given, ordered) => {
    expect(validateSctpStreamParameters({ streamId: 1, ...given }).ordered).toBe(ordered);
  });

  test('can receive a stream if the browser supports its codec', () => {
    const known = extended([codec('video/VP8', 96)], [codec('video/VP8', 101)]);
    expect(ortc.canReceive(stream, known)).toBe(true);
    expect(ortc.canReceive({ ...stream, codecs: [] }, known)).toBe(false);
    expect(ortc.canReceive(stream, { codecs: [], headerExtensions: [] })).toBe(false);
  });
});
