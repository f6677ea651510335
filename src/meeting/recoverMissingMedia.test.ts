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
/** Offered at the time of the outage. */
const OFFERED = {
  get createdAt() {
    return clock.elapsed();
  },
  hasReceivedMedia: async () => false,
};
/** Offered long before the outage. */
const SILENT = { createdAt: Number.NEGATIVE_INFINITY, hasReceivedMedia: async () => false };
const STARTED = { hasReceivedMedia: async () => true };

/** Columns: the member's record, what the client receives after the outage, and how it has reconnected. */
test.each<
  [string, object, { after?: object; isPresent?: boolean; isShown?: boolean; hasRejoined?: boolean }, number]
>([
  ['audio that was never offered', AUDIO, {}, 1],
  ['audio that never starts', AUDIO, { after: OFFERED }, 1],
  ['a camera that never starts', CAMERA, { after: OFFERED }, 1],
  ['a share that never starts', SHARE, { after: OFFERED }, 1],
  ['a camera that has never sent anything', CAMERA, { after: SILENT }, 0],
  ['nothing', { ...AUDIO, ...CAMERA, ...SHARE }, { after: STARTED }, 0],
  ['audio although the client has rejoined', AUDIO, { hasRejoined: true }, 0],
  ['audio and video of a member who has both off', {}, { after: OFFERED }, 0],
  ['video that is not on screen', { ...CAMERA, ...SHARE }, { after: OFFERED, isShown: false }, 0],
  ['audio of a phone', { ...AUDIO, mem_device_type: phone }, {}, 0],
  ['audio of a member who is not in the media room', AUDIO, { isPresent: false }, 0],
])('after an outage without %s, rejoins only if that can help', async (_, record, given, rejoinCount) => {
  const { after, isPresent = true, isShown = true, hasRejoined = false } = given;
  const time = new TestTime();
  const meeting = aMeeting();
  const { engine, cameraViews, shareViews, getMember } = meeting.roomClient;
  const rejoin = vi.spyOn(engine, 'rejoin').mockReturnValue();
  for (const { shown } of [cameraViews, shareViews])
    if (isShown) (shown as Signal<Map<string, number>>).value.set('li', 0);
  const { joinCount, audioConsumer, videoConsumer, screenConsumer } = getMember('li');
  joinCount.value = Number(isPresent);
  const receive = (consumer?: object) => {
    for (const stream of [audioConsumer, videoConsumer, screenConsumer])
      (stream as Signal<unknown>).value = consumer;
  };
  meeting.members.add([{ memid: 'li', mem_device_type: application, ...record }]);
  receive(STARTED);
  recoverMissingMedia(meeting);
  await time.advance(15_000);
  receive(after);
  engine.events.emit('reconnected', { hasRejoined });
  await time.advance(14_000);
  expect(rejoin).not.toHaveBeenCalled();
  await time.advance(1000);
  expect(rejoin).toHaveBeenCalledTimes(rejoinCount);

  // rejoins for the same stream only if it has arrived meanwhile
  const rejoinsAfterOutage = async () => {
    rejoin.mockClear();
    engine.events.emit('reconnected', { hasRejoined: false });
    await time.advance(30_000);
    return rejoin.mock.calls.length;
  };
  if (!rejoinCount) return;
  expect(await rejoinsAfterOutage()).toBe(0);
  receive(STARTED);
  await time.advance(10_000);
  receive(after);
  expect(await rejoinsAfterOutage()).toBe(1);
});
