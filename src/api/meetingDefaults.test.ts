import { beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import {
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
  ['nothing', [], {}],
  ['the default', [{ ...VIDEO_ITEM, defaultvalue: '1' }], { settings: { [VIDEO]: 1 } }],
  ['no value', [VIDEO_ITEM], { settings: { [VIDEO]: 0 } }],
  ['an unreadable value', [{ ...VIDEO_ITEM, userconfigvalue: 'x' }], {}],
  ['a password', [{ titlekey: 'pmi_password', userconfigvalue: '12' }], { password: '12' }],
  ['no personal number', [{ titlekey: 'is_enable_pmi', defaultvalue: '0' }], { confid: '' }],
])('an instant meeting follows %s', (_, items, body) => {
  setModels.value = items;
  const without = {
    accid: '-1',
    conf_type: 1,
    userdevice: 'Android',
    version: '1.0.0',
    confid: '600',
    settings: {},
  };
  expect(createMeetBody()).toEqual({ ...without, ...body });
});

test('nobody meets with the defaults of who was signed in before', () => {
  userDefault.userid.value = '1';
  setModels.value = [{ titlekey: 'pmi_password', userconfigvalue: '12' }];
  userDefault.saveLoginInfo({ id: 2 });
  expect(createMeetBody().password).toBeUndefined();
});

test('items that were asked for before one was saved take nothing back', async () => {
  const list = (userconfigvalue: string) =>
    Response.json({ result: 0, data: [{ cc: [{ id: 20, titlekey: VIDEO, userconfigvalue }] }] });
  let answer = (_: Response) => {};
  const late = new Promise<Response>((done) => {
    answer = done;
  });
  vi.spyOn(AppConfig, 'api', 'get').mockReturnValue('http://localhost');
  vi.spyOn(globalThis, 'fetch')
    .mockReturnValueOnce(late)
    .mockResolvedValueOnce(Response.json({ result: 0 }))
    .mockResolvedValueOnce(list('0'));
  const loading = updateSetModels();
  await saveDefault(joinMeetOpenVideo(), '0');
  answer(list('1'));
  await loading;
  expect(defaultOf(joinMeetOpenVideo())).toBe('0');
});

test('an item that the service does not have has a value all the same', () => {
  expect(joinMeetOpenVideo()).toMatchObject({ id: 20, userconfigvalue: '1' });
});

test('a meeting becomes a reservation, half an hour long unless it says otherwise', () => {
  userDefault.userSelectAccount.value = JSON.stringify({ id: 50 });
  expect(newReservation()).toMatchObject({ accid: '50', theme: '的会议', confid: '600' });
  const lasting = (start_time?: number, end_time?: number) =>
    getOrderModel({ start_time, end_time }).duration;
  expect([lasting(1000, 1000), lasting(1000), lasting(1000, 4600)]).toEqual([1800, 1800, 3600]);
  expect(getOrderModel({ start_time: 1 }).start_time).toBe('1970-01-01 08:00:01');
});
