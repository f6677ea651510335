import { beforeEach, expect, test } from 'vitest';
import { memoryStore } from '../../../../tests/support/client';
import { setModels } from '../../../api/meetingDefaults';
import type { MeetSetUiModel } from '../../../api/records/configuration';
import { userDefault } from '../../../core/UserDefault';
import { InstantMeeting } from './InstantMeeting';

const defaults = (password: string, waiting: string) => {
  const items: MeetSetUiModel[] = [
    { id: 15, titlekey: 'pmi_password', userconfigvalue: password },
    { id: 10, titlekey: 'is_enable_waiting_room', userconfigvalue: waiting },
  ];
  setModels.value = items;
};

beforeEach(() => {
  defaults('123456', '1');
  userDefault.open(memoryStore());
});

const protectionOf = (meeting: InstantMeeting) => {
  const { password, settings } = meeting.body('例会');
  return [password, settings?.is_enable_waiting_room];
};

test('a meeting is protected as was settled for it, else as the defaults say when it starts', () => {
  const meeting = new InstantMeeting();
  defaults('1', '0');
  expect(protectionOf(meeting)).toEqual(['1', 0]);
  meeting.settle();
  meeting.password.isOn.value = false;
  meeting.waitingRoom.value = true;
  defaults('654321', '0');
  meeting.settle();
  expect(protectionOf(meeting)).toEqual([undefined, 1]);
});

test('a password that was chosen holds where the defaults have none, and an empty one is told', () => {
  setModels.value = [];
  const meeting = new InstantMeeting();
  meeting.settle();
  meeting.password.isOn.value = true;
  expect(meeting.lacksPassword).toBe(true);
  meeting.password.text.value = '42';
  expect(meeting.lacksPassword).toBe(false);
  expect(protectionOf(meeting)).toEqual(['42', 0]);
});
