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

const securityOf = (meeting: InstantMeeting) => {
  const { password, settings } = meeting.body('例会');
  return [password, settings?.is_enable_waiting_room];
};

test('protects a meeting with its own settings, or else with the current defaults', () => {
  const meeting = new InstantMeeting();
  defaults('1', '0');
  expect(securityOf(meeting)).toEqual(['1', 0]);
  meeting.applyDefaults();
  meeting.password.isOn.value = false;
  meeting.waitingRoom.value = true;
  defaults('654321', '0');
  meeting.applyDefaults();
  expect(securityOf(meeting)).toEqual([undefined, 1]);
});

test('uses the entered password, and names passwords that are switched on but empty', () => {
  setModels.value = [];
  const meeting = new InstantMeeting();
  meeting.applyDefaults();
  meeting.password.isOn.value = true;
  meeting.livePassword.isOn.value = true;
  expect(meeting.missingPasswords).toEqual(['会议密码']);
  userDefault.createMeetType.value = true;
  expect(meeting.missingPasswords).toEqual(['会议密码', '直播会议密码']);
  meeting.password.text.value = '42';
  expect(meeting.missingPasswords).toEqual(['直播会议密码']);
  expect(securityOf(meeting)).toEqual(['42', 0]);
});
