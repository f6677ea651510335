import { expect, test } from 'vitest';
import { AccountModel, LoginDataModel } from './account';
import { HistoryDetailModel, MeetHistoryModel, MeetingHistoryResultModel } from './history';
import { MeetingDataModel } from './hostMeeting';
import { CreateMeetModel, CreateMeetSucModel } from './meeting';
import { ChatDataModel, MemberDataModel } from './member';
import { InvalidValueError, type Schema } from './record';
import { CycleInfo, OrderMeetRequestModel, OrderModel } from './reservation';
import { SignInMemberListModel, SignInModel } from './rollCall';

const readAndWrite = (schema: Schema<never>, json: unknown) =>
  JSON.stringify(schema.write(schema.read(json)));

test.each([
  ['a member with few fields', MemberDataModel, { role: 1, memid: 'm', x: 1 }, '{"memid":"m","role":1}'],
  [
    'share settings, without their fields',
    MemberDataModel,
    { share_settings: { a: 1 } },
    '{"share_settings":{}}',
  ],
  ['null as an absent field', CreateMeetModel, { uuid: 'U', settings: null }, '{"uuid":"U"}'],
  ['a reservation', OrderModel, { hasFocus: '1', share_text: 't' }, '{"share_text":"t","hasFocus":"1"}'],
  [
    'a recurrence',
    CycleInfo,
    { cycle_end: [1] },
    '{"cycle_end":[1],"cycle_interval":1,"cycle_custom_type":null,"cycle_custom_options":null}',
  ],
  [
    'a join reply without a token',
    CreateMeetSucModel,
    { conf: {} },
    '{"conf":{},"mem":null,"join_param":null,"token":null,"confid":null}',
  ],
  [
    'a roll call',
    SignInModel,
    { data: { id: '1' } },
    '{"result":null,"data":{"id":"1","state":null,"dt_ctime":null,"timing":null,"ctype":null,"run_timing":null,' +
      '"extends":null,"issign":null}}',
  ],
] as [string, Schema<never>, unknown, string][])('reads and writes %s', (_, schema, json, written) => {
  expect(readAndWrite(schema, json)).toBe(written);
});

test('writes a key for each field of a record, also for absent ones', () => {
  const keys = (schema: Schema<never>) => Object.keys(schema.write({} as never) as object).length;
  const records = [
    LoginDataModel,
    AccountModel,
    ChatDataModel,
    HistoryDetailModel,
    MeetHistoryModel,
    MeetingDataModel,
  ];
  expect(records.map((schema) => keys(schema as Schema<never>))).toEqual([29, 12, 9, 36, 31, 66]);
});

test.each([
  ['a string instead of a number', MemberDataModel, { role: '1' }],
  ['a number instead of a string', LoginDataModel, { username: 5 }],
  ['a fraction instead of an integer', OrderModel, { duration: 1.5 }],
  ['a string instead of a boolean', HistoryDetailModel, { isCommon: '1' }],
  ['an array instead of an object', SignInMemberListModel, { data: [] }],
  ['a list with only invalid elements', OrderMeetRequestModel, { data: [null] }],
  ['an absent required field', MeetingDataModel, { spnumber: [{ country: '中国' }] }],
] as [string, Schema<unknown>, unknown][])('rejects %s', (_, schema, json) => {
  expect(() => schema.read(json)).toThrow(InvalidValueError);
});

test('reads the start of a reservation without seconds', () => {
  const starts = ['2027-01-05 09:00', '2027-01-05 09:00:37', '待定'];
  const read = starts.map((start_time) => OrderModel.read({ start_time }).start_time);
  expect(read).toEqual(['2027-01-05 09:00:00', '2027-01-05 09:00:37', '待定']);
});

test('skips the invalid elements of a list', () => {
  const history = { data: [{ theme: 5 }, null, { theme: '周会' }] };
  expect(MeetingHistoryResultModel.read(history)).toEqual({ data: [{ theme: '周会' }] });
});
