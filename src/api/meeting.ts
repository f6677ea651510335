import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import { BAD_REPLY, WRONG_INPUT } from './failures';
import { operation, rawOperation, requireArguments } from './operation';
import { type CloudRecord, CreateMeetModel, CreateMeetSucModel, type Settings } from './records/meeting';
import { MemberList } from './records/member';
import { type JsonObject, listOf, object } from './records/record';
import { firstItem, firstItemString, isTokenRejected, parseReply } from './reply';
import { get, path, post, put } from './transport';

/** The device type of this client. */
export const DEVICE_TYPE = 'Android';

/** The member who performs an operation, which is always the user. */
export interface MeetingActor {
  uuid: string | undefined;
  /** The `memid` of the member. */
  operator: string | undefined;
}

const joinFields = (username: string) => ({
  username,
  usertel: userDefault.userTel.value ?? '',
  userdevice: DEVICE_TYPE,
  version: AppConfig.version,
});

const joinRules = { read: firstItem(CreateMeetSucModel, BAD_REPLY) };

/** Joins a meeting by its number. */
export const httpJoinMeeting = operation(
  ({ confid, password, username }: { confid: string; password: string; username: string }) =>
    post('/cc/v1/conferences/join', { confid, password, ...joinFields(username) }),
  joinRules,
);

/** Joins a running meeting that was scheduled. */
export const httpJoinBeHostMeeting = operation(
  ({ uuid, password, username }: { uuid: string; password: string; username: string }) =>
    post('/cc/v1/conferences/join', { uuid, password, ...joinFields(username) }),
  joinRules,
);

/**
 * Joins a breakout group, or the main meeting again. The request uses the sign-in token, because the meeting token is
 * valid only in the previous room.
 */
export const httpJoinMeetingGroupDiscussion = operation(
  ({
    uuid,
    memid,
    username = '',
  }: {
    uuid: string | undefined;
    memid: string | undefined;
    username?: string;
  }) => ({
    ...post('/cc/v1/conferences/join', { uuid, memid, ...joinFields(username) }),
    isAsUser: true,
  }),
  { ...joinRules, check: requireArguments(BAD_REPLY, 'uuid', 'memid'), isHurried: true },
);

export const httpCreateMeeting = operation(
  (meeting: CreateMeetModel) => post('/cc/v1/conferences', CreateMeetModel.write(meeting)),
  joinRules,
);

/** Starts a scheduled meeting. */
export const httpStartOrderMeeting = operation(
  ({ reserve_id }: { reserve_id: string }) => post('/cc/v1/conferences/reserve', { reserve_id }),
  joinRules,
);

/** The fields of a join response that identify a meeting on a zone server. */
interface ZoneMeeting {
  zone_url: string | undefined;
  conf_type: number | undefined;
  memid: string | undefined;
  uuid: string | undefined;
}

interface NewZoneMeeting extends ZoneMeeting {
  accid: string | undefined;
  capacity: number | undefined;
}

const signallingUrl = firstItemString('wss_url', BAD_REPLY);

/** Returns the signalling URL of a meeting that its zone server is already running. */
export const httpConnectionJoinZC = operation(
  ({ zone_url, ...meeting }: ZoneMeeting) => ({
    ...post('/zc/v1/join-conference', meeting),
    server: zone_url,
  }),
  {
    check: requireArguments(WRONG_INPUT, 'conf_type', 'memid', 'uuid'),
    read: signallingUrl,
    isHurried: true,
  },
);

/** Creates a meeting on its zone server and returns the signalling URL. */
export const httpConnectionCreateZC = operation(
  ({ zone_url, ...meeting }: NewZoneMeeting) => ({
    ...post('/zc/v1/create-conference', meeting),
    server: zone_url,
  }),
  {
    // `accid` may be an empty string
    check: ({ accid, ...room }) =>
      accid === undefined
        ? WRONG_INPUT
        : requireArguments(WRONG_INPUT, 'capacity', 'conf_type', 'memid', 'uuid')(room),
    read: signallingUrl,
  },
);

/** Loads a meeting by its uuid or its number. */
export const httpGetMeetingInfo = rawOperation(
  (id: string | undefined) => get(path`/cc/v1/conferences/${id}`),
  (body) => parseReply(body, firstItem(CreateMeetModel, BAD_REPLY)),
  isTokenRejected,
);

export const httpGetAllMemberData = rawOperation(
  (uuid: string | undefined) =>
    get(path`/cc/v1/conferences/${uuid}/participants`, { pageindex: 1, rowcount: 0 }),
  (body) => parseReply(body, firstItem(MemberList, BAD_REPLY)),
  isTokenRejected,
);

/** Loads the push messages after the sequence number `seq`, of the meeting or of its members. */
export const httpGetMeetingLoseMessage = rawOperation(
  ({ isMember, seq, uuid }: { isMember: boolean; seq: number; uuid: string }) => {
    const field = isMember ? 'content.mem_seq' : 'content.seq';
    const filter = JSON.stringify({ and: [{ [field]: `+${seq}` }, { conf: uuid }] });
    return get('/cc/v1/msg', { filter, sort: field });
  },
  (body) =>
    parseReply(body, ({ data }) =>
      listOf(object)
        .read(Array.isArray(data) ? data : [])
        .flatMap(({ content }) => content ?? []),
    ),
);

/** Reports the devices in use. */
export const httpUpdateMediaDevice = operation((device: JsonObject) =>
  post('/cc/v1/running/report_device_info', device),
);

/** Ends a meeting and its groups for all members. */
export const httpEndMeeting = operation(
  ({ uuid, operator }: MeetingActor) =>
    post(path`/cc/v1/conferences/${uuid}/dismiss`, { operator, reason_code: 0, reason_detail: '正常结束' }),
  { check: requireArguments(WRONG_INPUT, 'uuid', 'operator'), read: () => '操作成功' },
);

/** Changes settings of the running meeting. */
export const httpUpdateMeetingSet = operation(
  ({ uuid, operator, settings }: MeetingActor & { settings: Settings }) =>
    put(path`/cc/v1/conferences/${uuid}/settings`, { ...settings, operator }),
);

export const httpMeetingCloudRecord = operation(({ uuid, ...body }: MeetingActor & { action: CloudRecord }) =>
  post(path`/cc/v1/conferences/${uuid}/cloud-recording`, body),
);
