import type { Signal } from '@preact/signals';
import { afterEach, expect, test, vi } from 'vitest';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { recoverMissingAudio } from './recoverMissingAudio';
import { aMeeting } from './testing';

afterEach(() => clock.use());

const MEMBER = { memid: 'li', mem_device_type: DeviceType.application };
const UNMUTED = { audio_status: DeviceStatus.on };

/**
 * Columns: the member's record before and after the outage, when they can be heard, whether they are in the media room.
 */
test.each([
  ['unmuted during the outage', {}, UNMUTED, [], true, 1],
  ['could be heard before', UNMUTED, UNMUTED, ['before'], true, 1],
  ['could not be heard before either', UNMUTED, UNMUTED, [], true, 0],
  ['can be heard', {}, UNMUTED, ['after'], true, 0],
  ['was offered, but whose audio never starts', {}, UNMUTED, ['after', 'neverStarts'], true, 1],
  ['is muted', {}, {}, [], true, 0],
  ['calls from a phone', { mem_device_type: DeviceType.phone }, UNMUTED, [], true, 0],
  ['is not in the media room', {}, UNMUTED, [], false, 0],
] as [string, object, object, string[], boolean, number][])(
  'after a reconnect, joins again only if audio is missing: a member who %s',
  async (_, before, after, audible, isPresent, rejoinCount) => {
    const time = new TestTime();
    const meeting = aMeeting();
    const { engine } = meeting.roomClient;
    const rejoin = vi.spyOn(engine, 'rejoin').mockResolvedValue();
    const state = engine.connectionState as Signal<string>;
    const { joinCount, audioConsumer } = meeting.roomClient.getMember('li');
    const setAudible = (when: string) => {
      const consumer = { track: { muted: audible.includes('neverStarts') } };
      (audioConsumer as Signal<unknown>).value = audible.includes(when) ? consumer : undefined;
    };
    joinCount.value = Number(isPresent);
    recoverMissingAudio(meeting);
    meeting.members.add([{ ...MEMBER, ...before }]);
    setAudible('before');
    state.value = 'reconnecting';
    meeting.members.update([{ memid: 'li', ...after }]);
    setAudible('after');
    state.value = 'connected';
    engine.events.emit('reconnected');
    await time.advance(12_999);
    expect(rejoin).not.toHaveBeenCalled();
    await time.advance(1);
    expect(rejoin).toHaveBeenCalledTimes(rejoinCount);
    meeting.leaveMeeting();
  },
);
