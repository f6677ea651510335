import { expect, test } from 'vitest';
import { AccountModel, LoginDataModel } from './account';
import { HistoryDetailModel, MeetHistoryModel } from './history';
import { MeetingDataModel } from './hostMeeting';
import { CreateMeetModel, CreateMeetSucModel } from './meeting';
import { ChatDataModel, MemberDataModel } from './member';
import { type Kind, Unreadable } from './record';
import { CycleInfo, OrderMeetRequestModel, OrderModel } from './reservation';
import { SignInMemberListModel, SignInModel } from './rollCall';

const rewritten = (kind: Kind<never>, json: unknown) => JSON.stringify(kind.write(kind.read(json)));

test.each([
  ['a member without the rest', MemberDataModel, { role: 1, memid: 'm', x: 1 }, '{"memid":"m","role":1}'],
  ['share settings of any content', MemberDataModel, { share_settings: { a: 1 } }, '{"share_settings":{}}'],
  ['nulls as absent', CreateMeetModel, { uuid: 'U', settings: null }, '{"uuid":"U"}'],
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
    'a sign-in task',
    SignInModel,
    { data: { id: '1' } },
    '{"result":null,"data":{"id":"1","state":null,"dt_ctime":null,"timing":null,"ctype":null,"run_timing":null,' +
      '"extends":null,"issign":null}}',
  ],
] as [string, Kind<never>, unknown, string][])('reads and writes %s', (_, kind, json, written) => {
  expect(rewritten(kind, json)).toBe(written);
});

test('records that are written whole have all their keys', () => {
  const keys = (kind: Kind<never>) => Object.keys(kind.write({} as never) as object).length;
  const counted = [
    LoginDataModel,
    AccountModel,
    ChatDataModel,
    HistoryDetailModel,
    MeetHistoryModel,
    MeetingDataModel,
  ];
  expect(counted.map((kind) => keys(kind as Kind<never>))).toEqual([29, 12, 9, 36, 31, 66]);
});

test.each([
  ['a number as text', MemberDataModel, { role: '1' }],
  ['a text as number', LoginDataModel, { username: 5 }],
  ['a fraction', OrderModel, { duration: 1.5 }],
  ['a truth value as text', HistoryDetailModel, { isCommon: '1' }],
  ['a list for an object', SignInMemberListModel, { data: [] }],
  ['an element that is no object', OrderMeetRequestModel, { data: [null] }],
  ['a missing required field', MeetingDataModel, { spnumber: [{ country: '中国' }] }],
] as [string, Kind<unknown>, unknown][])('refuses %s', (_, kind, json) => {
  expect(() => kind.read(json)).toThrow(Unreadable);
});
