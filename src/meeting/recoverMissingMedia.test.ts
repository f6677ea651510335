import type { Signal } from '@preact/signals';
import { afterEach, expect, test, vi } from 'vitest';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { ShareType } from '../media/protocol';
import { recoverMissingMedia } from './recoverMissingMedia';
import { aMeeting } from './testing';

afterEach(() => clock.use());

const { application, phone } = DeviceType;
const AUDIO = { audio_status: DeviceStatus.on };
const CAMERA = { video_status: DeviceStatus.on };
const SHARE = { share_status: 1, share_type: ShareType.screen };
const OFFERED = { hasReceivedMedia: async () => false };
const STARTED = { hasReceivedMedia: async () => true };

/** Columns: the member's record, what the client receives before and after the outage, and how it has reconnected. */
test.each<
  [string, object, { before?: object; after?: object; isPresent?: boolean; hasRejoined?: boolean }, number]
>([
  ['audio that was never offered', AUDIO, { before: STARTED }, 1],
  ['audio that never starts', AUDIO, { before: STARTED, after: OFFERED }, 1],
  ['a camera that never starts', CAMERA, { before: STARTED, after: OFFERED }, 1],
  ['a share that never starts', SHARE, { before: STARTED, after: OFFERED }, 1],
  ['nothing', { ...AUDIO, ...CAMERA, ...SHARE }, { before: STARTED, after: STARTED }, 0],
  ['audio that was missing after the join as well', AUDIO, {}, 0],
  ['audio although the client has rejoined', AUDIO, { before: STARTED, hasRejoined: true }, 0],
  ['audio and video of a member who has both off', {}, { before: OFFERED, after: OFFERED }, 0],
  ['audio of a phone', { ...AUDIO, mem_device_type: phone }, { before: STARTED }, 0],
  ['audio of a member who is not in the media room', AUDIO, { before: STARTED, isPresent: false }, 0],
])('after an outage without %s, rejoins only if that can help', async (_, record, given, rejoinCount) => {
  const { before, after, isPresent = true, hasRejoined = false } = given;
  const time = new TestTime();
  const meeting = aMeeting();
  const { engine, cameraViews, shareViews, getMember } = meeting.roomClient;
  const rejoin = vi.spyOn(engine, 'rejoin').mockReturnValue();
  for (const { shown } of [cameraViews, shareViews])
    (shown as Signal<Map<string, number>>).value.set('li', 0);
  const { joinCount, audioConsumer, videoConsumer, screenConsumer } = getMember('li');
  joinCount.value = Number(isPresent);
  const receive = (consumer?: object) => {
    for (const stream of [audioConsumer, videoConsumer, screenConsumer])
      (stream as Signal<unknown>).value = consumer;
  };
  meeting.members.add([{ memid: 'li', mem_device_type: application, ...record }]);
  receive(before);
  recoverMissingMedia(meeting);
  await time.advance(13_000);
  receive(after);
  engine.events.emit('reconnected', { hasRejoined });
  await time.advance(12_999);
  expect(rejoin).not.toHaveBeenCalled();
  await time.advance(1);
  expect(rejoin).toHaveBeenCalledTimes(rejoinCount);
  meeting.leaveMeeting();
});
