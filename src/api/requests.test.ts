import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import * as account from './account';
import * as configuration from './configuration';
import * as groups from './groups';
import * as history from './history';
import * as host from './hostMeeting';
import * as meeting from './meeting';
import * as participants from './participants';
import { httpUploadUserQos } from './qos';
import * as recordings from './recordings';
import { CloudRecord, GroupAction } from './records/meeting';
import type { UserQos } from './records/qos';
import * as reservations from './reservations';
import * as signIn from './rollCall';
import { getAllTemplate } from './templates';
import * as webinar from './webinar';

const sent = vi.fn();

beforeEach(() => {
  AppConfig.api = 'https://api.example';
  userDefault.open(memoryStore());
  userDefault.saveLoginInfo({ id: 7, utel: '138', username: '张三', token: 'tok' });
  vi.stubGlobal('fetch', (address: string, { method, body }: RequestInit) => {
    const url = decodeURIComponent(address.replace('https://api.example', ''));
    sent(`${method} ${url}${body === undefined ? '' : ` ${body}`}`);
    return new Promise(() => {});
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  sent.mockClear();
});

const own = { uuid: 'U', operator: 'me' };
const C = '/cc/v1/conferences';
const joining = '"username":"张三","usertel":"138","userdevice":"Android","version":"1.0.0"';
const md5 = '5f4dcc3b5aa765d61d8327deb882cf99';
const measured = '"avg_loss":"1","bitrate":"-","jitter":"-","latency":"-","max_loss":"-"';

/** Calls of operations, and the HTTP requests that they send. */
const requests: [call: () => unknown, request: string][] = [
  [
    () => meeting.httpJoinMeeting({ confid: '1', password: '2', username: '张三' }),
    `POST ${C}/join {"confid":"1","password":"2",${joining}}`,
  ],
  [
    () => meeting.httpJoinMeetingGroupDiscussion({ uuid: 'G', memid: 'me', username: '张三' }),
    `POST ${C}/join {"uuid":"G","memid":"me",${joining}}`,
  ],
  [
    () => meeting.httpCreateMeeting({ conf_type: 1, settings: { is_lock: 1 }, confid: '' }),
    `POST ${C} {"confid":"","conf_type":1,"settings":{"is_lock":1}}`,
  ],
  [() => meeting.httpStartOrderMeeting({ reserve_id: 'R' }), `POST ${C}/reserve {"reserve_id":"R"}`],
  [
    () => meeting.httpConnectionJoinZC({ zone_url: 'https://zone/', conf_type: 1, memid: 'me', uuid: 'U' }),
    'POST https://zone/zc/v1/join-conference {"conf_type":1,"memid":"me","uuid":"U"}',
  ],
  [
    () =>
      meeting.httpConnectionCreateZC({
        zone_url: '',
        accid: '-1',
        capacity: 100,
        conf_type: 1,
        memid: 'me',
        uuid: 'U',
      }),
    'POST /zc/v1/create-conference {"accid":"-1","capacity":100,"conf_type":1,"memid":"me","uuid":"U"}',
  ],
  [() => meeting.httpGetAllMemberData('U'), `GET ${C}/U/participants?pageindex=1&rowcount=0`],
  [
    () => meeting.httpGetMeetingLoseMessage({ isMember: false, seq: 17, uuid: 'U' }),
    'GET /cc/v1/msg?filter={"and":[{"content.seq":"+17"},{"conf":"U"}]}&sort=content.seq',
  ],
  [
    () => meeting.httpEndMeeting(own),
    `POST ${C}/U/dismiss {"operator":"me","reason_code":0,"reason_detail":"正常结束"}`,
  ],
  [
    () => meeting.httpUpdateMeetingSet({ ...own, settings: { is_lock: 0 } }),
    `PUT ${C}/U/settings {"is_lock":0,"operator":"me"}`,
  ],
  [
    () => meeting.httpMeetingCloudRecord({ ...own, action: CloudRecord.stop }),
    `POST ${C}/U/cloud-recording {"operator":"me","action":4}`,
  ],

  [
    () => participants.httpSetupMemberAudioStatus({ ...own, memid: 'm', mute: true }),
    `PUT ${C}/U/mute {"operator":"me","mute":1,"mems":[{"memid":"m"}]}`,
  ],
  [
    () => participants.httpSetupAllMute({ ...own, is_allow_unmute_self: 1, mute: false }),
    `PUT ${C}/U/mute-all {"operator":"me","is_allow_unmute_self":1,"mute":0}`,
  ],
  [
    () => participants.httpSetupMemberVideoStatus({ ...own, memid: 'm', off: true }),
    `PUT ${C}/U/video {"operator":"me","video_off":1,"mems":[{"memid":"m"}]}`,
  ],
  [
    () => participants.httpSetupHost({ ...own, memid: 'm' }),
    `PUT ${C}/U/host {"operator":"me","mem":{"memid":"m"}}`,
  ],
  [
    () => participants.httpSetupCoHost({ ...own, memid: 'm', isCoHost: false }),
    `PUT ${C}/U/cohost {"operator":"me","mem":{"memid":"m"},"action":0}`,
  ],
  [() => participants.httpTakeBackHost(own), `PUT ${C}/U/grab-host {"operator":"me"}`],
  [
    () => participants.httpSetUpSpotlightVideo({ ...own, memid: 'm', isSpotlight: true }),
    `PUT ${C}/U/spotlight {"operator":"me","is_spotlight":1,"mems":[{"memid":"m"}]}`,
  ],
  [
    () => participants.httpHandleUp({ ...own, isUp: true, reason: '提问' }),
    `PUT ${C}/U/participants/handsup {"memid":"me","mem_type":1,"is_handsup":1,"handsup_reason":"提问"}`,
  ],
  [
    () => participants.httpSetMemberHandleDown({ ...own, memid: 'm' }),
    `PUT ${C}/U/handsdowns {"operator":"me","mems":[{"memid":"m","mem_type":1}]}`,
  ],
  [
    () => participants.httpAllMemberHandleDown(own),
    `PUT ${C}/U/handsdown-all {"operator":"me","mem_type":1}`,
  ],
  [
    () => participants.httpChangeSelfName({ ...own, username: '李四' }),
    `PUT ${C}/U/participants/rename {"memid":"me","mem_type":1,"username":"李四"}`,
  ],
  [
    () => participants.httpChangeMeetingMemberName({ ...own, memid: 'm', mem_type: 3, username: '李四' }),
    `PUT ${C}/U/names {"operator":"me","mems":[{"memid":"m","mem_type":3,"username":"李四"}]}`,
  ],
  [
    () => participants.httpRemoveMeetingMember({ ...own, memid: 'm', mem_type: 1, mayRejoin: true }),
    `PUT ${C}/U/kickout {"operator":"me","persistent":0,"mems":[{"memid":"m","mem_type":1}]}`,
  ],
  [
    () => participants.httpCloseMemberShare({ ...own, memid: 'm' }),
    `PUT ${C}/U/trun-share {"operator":"me","mems":[{"memid":"m"}]}`,
  ],
  [
    () => participants.httpTransferRoom({ ...own, action: 1, memids: ['a', 'b'] }),
    `PUT ${C}/U/transfer-room {"operator":"me","action":1,"mems":[{"memid":"a"},{"memid":"b"}]}`,
  ],
  [
    () => participants.httpMeetingShareViewersEditAnnotation({ ...own, isAllowed: true }),
    `POST ${C}/U/participants/settings_change {"operator":"me","field":"is_allow_whiteboard_change","value":1}`,
  ],
  [
    () => participants.httpMeetingSharePainting({ ...own, target_memid: 'm', data: '{}' }),
    `POST ${C}/U/participants/whiteboard_change {"operator":"me","target_memid":"m","data":"{}"}`,
  ],
  [
    () => participants.httpSendChatMsg({ uuid: 'U', message: { sender: 'me', content: { msg: '好' } } }),
    `POST ${C}/U/chat {"msg_to_type":null,"sender":"me","sender_name":null,"sender_type":null,"receiver":null,` +
      '"receiver_name":null,"receiver_type":null,"msg_type":null,"content":{"msg":"好"}}',
  ],
  [
    () => participants.httpInviteSip({ ...own, mem_device_type: 4, target: '1@x', pairing_code: '' }),
    `POST ${C}/invite-mtc {"uuid":"U","operator":"me","mem_device_type":4,"target":"1@x","pairing_code":""}`,
  ],
  [
    () => participants.httpInvite5GVolte({ ...own, invitees: [{ username: '李四', usertel: '139' }] }),
    `POST ${C}/invite-tel {"operator":"me","uuid":"U","data":[{"username":"李四","usertel":"139"}]}`,
  ],

  [
    () => groups.httpCreateAndStartGroup({ ...own, state: GroupAction.start }),
    `POST ${C}/group/U/set {"operator":"me","state":3}`,
  ],
  [
    () => groups.httpMeetingGroupInviteHost({ ...own, group_uuid: 'G' }),
    `POST ${C}/group/U/request_host_join {"operator":"me","group_uuid":"G"}`,
  ],
  [
    () => groups.httpDeleteMeetingGroup({ ...own, group_uuid: 'G' }),
    `DELETE ${C}/group/info/U/del {"operator":"me","group_uuid":"G"}`,
  ],
  [
    () => groups.httpMoveMeetingGroupMember({ ...own, mems: ['m'], from: 'U', to: 'G' }),
    `PUT ${C}/group/U/member {"operator":"me","mems":["m"],"to":"G","form":"U"}`,
  ],
  [() => groups.httpGetGroupMeetingAllMember(own), `GET ${C}/group/info/U/get?operator=me`],

  [
    () => reservations.httpGetOrderMeetList(2),
    'GET /cc/v1/reserve/list?operator=7&page_size=50&page_index=2',
  ],
  [
    () => reservations.httpGetCycleMeetList({ cycle_id: 'Y', page: 1 }),
    'GET /cc/v1/reserve/cycle/Y/7?status=1&page_size=10&page_index=1',
  ],
  [
    () => reservations.editorOrderMeeting({ reserve_id: 'R', theme: '周会' }),
    'PUT /cc/v1/reserve/R {"theme":"周会"}',
  ],
  [
    () => reservations.httpDeleteOrderMeeting({ reserve_id: 'R', cycle_id: '' }),
    'DELETE /cc/v1/reserve/R {"operator":"7"}',
  ],

  [
    () => account.passwordLogin({ name: 'a&b', password: 'password' }),
    `PUT /sso/v1/doLogin?device=app&name=a&b&pwd=${md5}&actiontype=login`,
  ],
  [
    () => account.weiXinBind({ tel: '138', code: '1234', wxcode: 'W' }),
    'PUT /sso/v1/doLogin?device=app&actiontype=wxbind&wxcode=W&wxappid=wx3e86c1f04d9a27b5&name=138&randomcode=1234',
  ],
  [
    () => account.getVerificationCode({ tel: '138', byMessage: true, validate: 'V' }),
    'POST /sso/v1/randomcodes {"utel":"138","checkvalidate":true,"sendtype":"message","validate":"V","platform":"qv"}',
  ],
  [
    () => account.cancellationAccount('1234'),
    'GET /sso/v1/auth/randomcodes?filter={"and":[{"utel":"138"},{"code":"1234"}]}',
  ],
  [
    () => account.setupPassword({ password: 'password', code: '1234' }),
    `PUT /sso/v1/auth/users/updatepassword?fields=id,username,password {"password":"${md5}","randomcode":"1234"}`,
  ],
  [() => account.updateUserInfo({ id: 7 }), 'PUT /sso/v1/auth/users/?fields=id,id {"id":7}'],
  [() => account.loginOut(), 'PUT /sso/v1/auth/users/logout?satoken=tok'],

  [() => configuration.httpGetMeetSettingUI(), 'GET /psc/v1/querymeetingconfigbytype?type=1&userid=7'],
  [
    () => configuration.httpUpdateMeetSettingUI({ items: [{ id: 1 }, { id: 2 }], value: '1' }),
    'POST /psc/v1/writemeetinguserconfig {"uc":[{"cid":1,"userid":"7","configvalue":"1"},' +
      '{"cid":2,"userid":"7","configvalue":"1"}]}',
  ],
  [
    () => httpUploadUserQos({ memid: 'me', user_qos: [qosSample] }),
    'POST /psc/v1/createqos {"memid":"me","conf_uuid":null,"user_device":null,"ip_address":null,' +
      '"location":null,"userid":null,"username":null,"version":null,"user_qos":[{' +
      `"screen_share_input":null,"screen_share_output":null,"audio_input":{${measured}},"audio_output":{${measured}},` +
      `"video_input":{${measured},"frame_rate":"25","resolution":"-"},"video_output":null,"update_time":"5",` +
      '"cpu_usage":{"system_max_usage":"9","meeting_avg_usage":"-","meeting_max_usage":"-","meeting_min_usage":"-"}}]}',
  ],

  [
    () => history.httpGetMeetingHistory({ page: 0, createuname: '张' }),
    'GET /psc/v1/query/meeting/history?creatorName=张&pageindex=0&rowcount=30&nopage=1' +
      '&fields=theme,start_time,confid,end_time,uuid,creator_name,conf_type,creator&sort=-start_time',
  ],
  [
    () => history.httpGetMeetingHistoryMember('U'),
    'GET /psc/v1/query/meeting/history/member' +
      '?filter={"and":[{"cc_conf_member_history":"","conf_uuid":"U","mem_type":1}]}&sort=create_time' +
      '&fields=userid,username,mem_type,role,join_time,left_time,mem_type&nopage=Y',
  ],
  [
    () => recordings.searchHistoryMeeting({ userid: '7', page: 1, theme: '"周会"' }),
    'GET /mtc/v1/conflogs?filter={"and":[{"dataset":"row","details":"all","cloudrecord":"1","userid":"7",' +
      '"theme":"\\"周会\\""}]}&pageindex=1&rowcount=30',
  ],
  [
    () => recordings.getPastMeeting({ userid: '7', seqid: 'S' }),
    'GET /mtc/v1/conflogs?filter={"and":[{"dataset":"row","userid":"7","details":"all","seqid":"S"}]}',
  ],
  [
    () => recordings.createMeetSummary({ confseqid: 'S', content: '<p>', publisher: '张三', number: '1' }),
    'PUT /mtc/v1/confsummarys {"confseqid":"S","summary":' +
      '"{\\"content\\":\\"<p>\\",\\"publisher\\":\\"张三\\",\\"number\\":\\"1\\"}"}',
  ],
  [
    () => signIn.createSignIn({ userid: '7', ctype: 2, timing: 0, names: ['姓名'] }),
    'POST /khm/v1/signm/ {"userid":"7","ctype":2,"extends":[{"text":"姓名","value":""}]}',
  ],
  [
    () => signIn.updateSignIn({ id: '9', userid: '7', ctype: 0, timing: 300, names: ['"timing":1'] }),
    'PUT /khm/v1/signm/ {"mid":"9","userid":"7","ctype":0,"timing":300.0,' +
      '"extends":[{"text":"\\"timing\\":1","value":""}]}',
  ],
  [
    () => signIn.queryUserSignIn({ id: '9', userid: '7' }),
    'GET /khm/v1/signm?filter={"and":[{"mid":"9"},{"userid":"7"}]}',
  ],
  [() => getAllTemplate('7'), 'GET /sso/v1/rule?filter={"and":[{"userid":"7"}]}&rowcount=5000'],

  [
    () => webinar.liveMemberHandUp({ confid: '1', memid: 'm' }),
    'PUT /mta/v1/handsup {"confid":"1","memid":"m","reason":"","memtype":"2"}',
  ],
  [
    () =>
      webinar.sendLiveChatMessage({
        content: '好',
        tomeetingid: '1',
        frommemid: 'm',
        fromusername: '张三',
        isExpression: true,
      }),
    'POST /mta/v1/livechat {"content":"好","tomeetingid":"1","tomeetingtype":"2","frommemid":"m",' +
      '"type":"3381","fromusername":"张三"}',
  ],
  [
    () => host.meetingMemberJoinGroup({ confid: '1', gid: 'g', uid: ['z'], isLive: false }),
    'PUT /mtc/v1/updateconfgroupinfo {"confid":"1","groupinfo":[{"type":"add","object":"user","gid":"g",' +
      '"uid":["z"]}],"gtype":"1"}',
  ],
];

const qosSample: UserQos = {
  audio_input: { avg_loss: '1', frame_rate: '25', resolution: '1x1' },
  audio_output: { avg_loss: '1' },
  video_input: { avg_loss: '1', frame_rate: '25' },
  cpu_usage: { system_max_usage: '9', memoryInUseByApp: 1, allMemory: 2 },
  update_time: '5',
};

test.each(requests.map(([call, request]) => ({ call, request })))('sends $request', ({ call, request }) => {
  call();
  expect(sent.mock.calls).toEqual([[request]]);
});
