import { beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import {
  areDefaultsKnown,
  createMeetBody,
  defaultOf,
  joinMeetOpenVideo,
  saveDefault,
  setModels,
  updateSetModels,
} from './meetingDefaults';
import { getOrderModel, newReservation } from './reservations';

beforeEach(() => {
  userDefault.open(memoryStore());
  userDefault.userMeetingid.value = '600';
  setModels.value = [];
});

const VIDEO = 'is_open_participant_video_when_join';
const VIDEO_ITEM = { titlekey: VIDEO, userconfigvalue: '', defaultvalue: '' };

test.each([
  ['no items', [], {}],
  ['a default value', [{ ...VIDEO_ITEM, defaultvalue: '1' }], { settings: { [VIDEO]: 1 } }],
  ['an item without a value', [VIDEO_ITEM], { settings: { [VIDEO]: 0 } }],
  ['a value that is no number', [{ ...VIDEO_ITEM, userconfigvalue: 'x' }], {}],
  ['a password', [{ titlekey: 'pmi_password', userconfigvalue: '12' }], { password: '12' }],
  ['the personal number off', [{ titlekey: 'is_enable_pmi', defaultvalue: '0' }], { confid: '' }],
])('creates the request for an instant meeting from %s', (_, items, body) => {
  setModels.value = items;
  const withoutDefaults = {
    accid: '-1',
    conf_type: 1,
    userdevice: 'Android',
    version: '1.0.0',
    confid: '600',
    settings: {},
  };
  expect(createMeetBody()).toEqual({ ...withoutDefaults, ...body });
});

test('forgets the defaults of the previous user', () => {
  userDefault.userid.value = '1';
  setModels.value = [{ titlekey: 'pmi_password', userconfigvalue: '12' }];
  userDefault.saveLoginInfo({ id: 2 });
  expect(createMeetBody().password).toBeUndefined();
});

test('a slow response with an old value doesn’t replace a saved one', async () => {
  const list = (userconfigvalue: string) =>
    Response.json({ result: 0, data: [{ cc: [{ id: 20, titlekey: VIDEO, userconfigvalue }] }] });
  let respond = (_: Response) => {};
  const slowResponse = new Promise<Response>((resolve) => {
    respond = resolve;
  });
  vi.spyOn(AppConfig, 'api', 'get').mockReturnValue('http://localhost');
  vi.spyOn(globalThis, 'fetch')
    .mockReturnValueOnce(slowResponse)
    .mockResolvedValueOnce(Response.json({ result: 0 }));
  const loading = updateSetModels();
  await saveDefault(joinMeetOpenVideo(), '0');
  respond(list('1'));
  await loading;
  expect(defaultOf(joinMeetOpenVideo())).toBe('0');
  userDefault.userid.value = 'next';
  expect(areDefaultsKnown()).toBe(false);
});

test('an item that the service doesn’t return has a default value', () => {
  expect(joinMeetOpenVideo()).toMatchObject({ id: 20, userconfigvalue: '1' });
});

test('converts a meeting to a reservation, which lasts half an hour without an end time', () => {
  userDefault.userSelectAccount.value = JSON.stringify({ id: 50 });
  expect(newReservation()).toMatchObject({ accid: '50', theme: '的会议', confid: '600' });
  const lasting = (start_time?: number, end_time?: number) =>
    getOrderModel({ start_time, end_time }).duration;
  expect([lasting(1000, 1000), lasting(1000), lasting(1000, 4600)]).toEqual([1800, 1800, 3600]);
  expect(getOrderModel({ start_time: 1 }).start_time).toBe('1970-01-01 08:00:01');
});
