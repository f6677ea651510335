import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import { BAD_REPLY, WRONG_INPUT } from './failures';
import { needs, operation, rawOperation } from './operation';
import { type CloudRecord, CreateMeetModel, CreateMeetSucModel, type Settings } from './records/meeting';
import { MemberList } from './records/member';
import { type JsonObject, object, readableOf } from './records/record';
import { first, firstText, isTokenRejected, parseReply } from './reply';
import { get, path, post, put } from './transport';

/** The device that this client joins as. */
export const DEVICE = 'Android';

/** A meeting and the own member who acts in it. */
export interface MeetingActor {
  uuid: string | undefined;
  operator: string | undefined;
}

const joining = (username: string) => ({
  username,
  usertel: userDefault.userTel.value ?? '',
  userdevice: DEVICE,
  version: AppConfig.version,
});

const joined = { read: first(CreateMeetSucModel, BAD_REPLY) };

/** Joins by number. */
export const httpJoinMeeting = operation(
  ({ confid, password, username }: { confid: string; password: string; username: string }) =>
    post('/cc/v1/conferences/join', { confid, password, ...joining(username) }),
  joined,
);

/** Joins a scheduled meeting that is running. */
export const httpJoinBeHostMeeting = operation(
  ({ uuid, password, username }: { uuid: string; password: string; username: string }) =>
    post('/cc/v1/conferences/join', { uuid, password, ...joining(username) }),
  joined,
);

/** Goes into a breakout group, or back to the main meeting: nobody is a member there yet, so the person asks. */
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
    ...post('/cc/v1/conferences/join', { uuid, memid, ...joining(username) }),
    isAsUser: true,
  }),
  { ...joined, check: needs(BAD_REPLY, 'uuid', 'memid'), isHurried: true },
);

export const httpCreateMeeting = operation(
  (meeting: CreateMeetModel) => post('/cc/v1/conferences', CreateMeetModel.write(meeting)),
  joined,
);

/** Starts a scheduled meeting. */
export const httpStartOrderMeeting = operation(
  ({ reserve_id }: { reserve_id: string }) => post('/cc/v1/conferences/reserve', { reserve_id }),
  joined,
);

/** What a join reply says of the zone server and the meeting that it is to run or runs. */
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

const signallingAddress = firstText('wss_url', BAD_REPLY);

/** Answers where the media room is signalled, for a meeting that its zone server runs already. */
export const httpConnectionJoinZC = operation(
  ({ zone_url, ...meeting }: ZoneMeeting) => ({
    ...post('/zc/v1/join-conference', meeting),
    server: zone_url,
  }),
  { check: needs(WRONG_INPUT, 'conf_type', 'memid', 'uuid'), read: signallingAddress, isHurried: true },
);

/** The same for a meeting that the zone server is to open. */
export const httpConnectionCreateZC = operation(
  ({ zone_url, ...meeting }: NewZoneMeeting) => ({
    ...post('/zc/v1/create-conference', meeting),
    server: zone_url,
  }),
  {
    // an empty account is one as well
    check: ({ accid, ...room }) =>
      accid === undefined ? WRONG_INPUT : needs(WRONG_INPUT, 'capacity', 'conf_type', 'memid', 'uuid')(room),
    read: signallingAddress,
  },
);

/** A meeting by its uuid or number. */
export const httpGetMeetingInfo = rawOperation(
  (id: string | undefined) => get(path`/cc/v1/conferences/${id}`),
  (body) => parseReply(body, first(CreateMeetModel, BAD_REPLY)),
  isTokenRejected,
);

export const httpGetAllMemberData = rawOperation(
  (uuid: string | undefined) =>
    get(path`/cc/v1/conferences/${uuid}/participants`, { pageindex: 1, rowcount: 0 }),
  (body) => parseReply(body, first(MemberList, BAD_REPLY)),
  isTokenRejected,
);

/** The push messages of one channel after the number that was taken last, as they were pushed. */
export const httpGetMeetingLoseMessage = rawOperation(
  ({ isMember, seq, uuid }: { isMember: boolean; seq: number; uuid: string }) => {
    const field = isMember ? 'content.mem_seq' : 'content.seq';
    const filter = JSON.stringify({ and: [{ [field]: `+${seq}` }, { conf: uuid }] });
    return get('/cc/v1/msg', { filter, sort: field });
  },
  (body) =>
    parseReply(body, ({ data }) =>
      readableOf(object)
        .read(Array.isArray(data) ? data : [])
        .flatMap(({ content }) => content ?? []),
    ),
);

/** Tells the service about the devices in use. */
export const httpUpdateMediaDevice = operation((device: JsonObject) =>
  post('/cc/v1/running/report_device_info', device),
);

/** Ends a meeting, or with it all its groups, for everybody. */
export const httpEndMeeting = operation(
  ({ uuid, operator }: MeetingActor) =>
    post(path`/cc/v1/conferences/${uuid}/dismiss`, { operator, reason_code: 0, reason_detail: '正常结束' }),
  { check: needs(WRONG_INPUT, 'uuid', 'operator'), read: () => '操作成功' },
);

/** Changes one setting or more. */
export const httpUpdateMeetingSet = operation(
  ({ uuid, operator, settings }: MeetingActor & { settings: Settings }) =>
    put(path`/cc/v1/conferences/${uuid}/settings`, { ...settings, operator }),
);

export const httpMeetingCloudRecord = operation(({ uuid, ...body }: MeetingActor & { action: CloudRecord }) =>
  post(path`/cc/v1/conferences/${uuid}/cloud-recording`, body),
);
