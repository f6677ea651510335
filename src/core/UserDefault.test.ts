import { beforeEach, expect, test } from 'vitest';
import {
  addBeJoinMeeting,
  getBeJoinMeeting,
  getMeetingHistory,
  setLocalCalendar,
  setMeetingHistory,
} from './localLists';
import { userDefault } from './UserDefault';

const stored = new Map<string, string>();
const store = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
};

beforeEach(() => {
  stored.clear();
  userDefault.open(store);
});

test('loads stored settings, and neither uses nor deletes invalid ones', () => {
  userDefault.userName.value = '张三';
  userDefault.deviceType.value = 2;
  stored.set('user_tel', '{"broken');
  stored.set('isDarkTheme', '"yes"');
  userDefault.open(store);
  expect([userDefault.userName.value, userDefault.deviceType.value]).toEqual(['张三', 2]);
  expect([userDefault.userTel.value, userDefault.isDarkTheme.value]).toEqual([undefined, false]);
  expect(stored.get('user_tel')).toBe('{"broken');
});

test('signing out clears the settings of the user, but keeps the phone number and the settings of the device', () => {
  userDefault.saveLoginInfo({ id: 7, utel: '13800000001', username: '张三', token: 'secret', company: '' });
  userDefault.saveLoginInfo({ id: 7, utel: '', token: '' });
  expect([userDefault.userTel.value, userDefault.sessionid.value]).toEqual(['13800000001', 'secret']);
  expect([...stored.values()].filter((text) => text.includes('secret'))).toHaveLength(1);
  userDefault.isDarkTheme.value = true;
  userDefault.deviceType.value = 2;
  setMeetingHistory({ meetingid: '1000-0001', currentdate: 1, theme: '例会' });
  setLocalCalendar('event', 'reservation');

  userDefault.loginOut();
  const kept = ['equipmentType', 'firststartapp', 'isDarkTheme', 'local_calendar', 'user_tel'];
  expect([...stored.keys()].sort()).toEqual(kept);
  expect(userDefault.isFirstStart.value).toBe(false);
  userDefault.cancellationAccount();
  expect(userDefault.userTel.value).toBeUndefined();
});

test('local lists contain each meeting only once, and ignore invalid entries', () => {
  for (const [meetingid, theme] of [
    ['1', 'a'],
    ['2', 'b'],
    ['1', 'c'],
  ] as const)
    setMeetingHistory({ meetingid, currentdate: 1, theme });
  userDefault.meetingHistory.value = [...userDefault.meetingHistory.value, 'no record'];
  expect(getMeetingHistory().map(({ theme }) => theme)).toEqual(['c', 'b']);
  userDefault.beJoinMeeting.value = 'no map';
  addBeJoinMeeting('{}', 'u1');
  addBeJoinMeeting('', 'u2');
  expect(getBeJoinMeeting()).toEqual({ u1: '{}' });
});
