import type { Signal } from '@preact/signals';
import { afterEach, expect, test, vi } from 'vitest';
import { DeviceStatus, DeviceType } from '../api/records/member';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { aMeeting } from './testing';
import { watchVoices } from './watchVoices';

afterEach(() => clock.use());

const li = { memid: 'li', mem_device_type: DeviceType.application };
const speaks = { audio_status: DeviceStatus.on };

test.each([
  ['switched the microphone on', {}, speaks, false, 1],
  ['was heard before or never', speaks, speaks, false, 0],
  ['is heard', {}, speaks, true, 0],
  ['is silent', {}, {}, false, 0],
  ['is on the phone', { mem_device_type: DeviceType.phone }, speaks, false, 0],
] as const)(
  'the media room is entered anew after a reconnection if somebody who %s meanwhile stays unheard',
  async (_, before, after, isHeard, times) => {
    const time = new TestTime();
    const meeting = aMeeting();
    const { engine } = meeting.roomClient;
    const enterAgain = vi.spyOn(engine, 'enterAgain').mockResolvedValue();
    const state = engine.connectionState as Signal<string>;
    watchVoices(meeting);
    meeting.members.add([{ ...li, ...before }]);
    state.value = 'reconnecting';
    meeting.members.update([{ memid: 'li', ...after }]);
    if (isHeard) (meeting.roomClient.getMember('li').audioConsumer as Signal<unknown>).value = {};
    state.value = 'connected';
    engine.events.emit('reconnected');
    await time.advance(12_999);
    expect(enterAgain).not.toHaveBeenCalled();
    await time.advance(1);
    expect(enterAgain).toHaveBeenCalledTimes(times);
    meeting.leaveMeeting();
  },
);
