import type { Signal } from '@preact/signals';
import { afterEach, expect, test, vi } from 'vitest';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { recoverMissingAudio } from './recoverMissingAudio';
import { aMeeting } from './testing';

afterEach(() => clock.use());

const li = { memid: 'li', mem_device_type: DeviceType.application };
const speaks = { audio_status: DeviceStatus.on };

/** `heard` when the line was cut, and after it. */
test.each([
  ['switched the microphone on', {}, speaks, [], true, 1],
  ['was heard before', speaks, speaks, ['before'], true, 1],
  ['was not heard before either', speaks, speaks, [], true, 0],
  ['is heard', {}, speaks, ['after'], true, 0],
  ['is silent', {}, {}, [], true, 0],
  ['is on the phone', { mem_device_type: DeviceType.phone }, speaks, [], true, 0],
  ['the SFU does not have', {}, speaks, [], false, 0],
] as [string, object, object, string[], boolean, number][])(
  'the media room is entered anew after a reconnection if somebody who %s stays unheard',
  async (_, before, after, heard, isThere, times) => {
    const time = new TestTime();
    const meeting = aMeeting();
    const { engine } = meeting.roomClient;
    const enterAgain = vi.spyOn(engine, 'rejoin').mockResolvedValue();
    const state = engine.connectionState as Signal<string>;
    const { joinCount, audioConsumer } = meeting.roomClient.getMember('li');
    const hear = (when: string) => {
      (audioConsumer as Signal<unknown>).value = heard.includes(when) ? {} : undefined;
    };
    joinCount.value = Number(isThere);
    recoverMissingAudio(meeting);
    meeting.members.add([{ ...li, ...before }]);
    hear('before');
    state.value = 'reconnecting';
    meeting.members.update([{ memid: 'li', ...after }]);
    hear('after');
    state.value = 'connected';
    engine.events.emit('reconnected');
    await time.advance(12_999);
    expect(enterAgain).not.toHaveBeenCalled();
    await time.advance(1);
    expect(enterAgain).toHaveBeenCalledTimes(times);
    meeting.leaveMeeting();
  },
);
