import {
  anyValue,
  boolean,
  fieldsOf,
  listOf,
  record,
  required,
  string,
  type TypeOf,
  withDefault,
} from './record';

const Spnumber = record(fieldsOf(required(string), 'country', 'country_en'));

/** A meeting that runs in the host app. `confidtype` "2" is a webinar. */
export const MeetingDataModel = record({
  isstart: boolean,
  ...fieldsOf(string, 'confid', 'seqid', 'liveseqid', 'password', 'timestamp', 'starttime', 'accid', 'theme'),
  ...fieldsOf(string, 'agenda', 'vlayout', 'accname', 'accuserid', 'createuid', 'masteruid', 'speechuid'),
  ...fieldsOf(
    string,
    'createuname',
    'createuavatar',
    'folderid',
    'userid',
    'usertel',
    'username',
    'useravatar',
  ),
  ...fieldsOf(string, 'duration', 'notifyduration', 'notifyway', 'conftype', 'maxnum', 'commnum', 'isrecord'),
  ...fieldsOf(
    string,
    'state',
    'willtimes',
    'isoffmasvideo',
    'isoffmemvideo',
    'islisten',
    'jointone',
    'islive',
  ),
  ...fieldsOf(string, 'isgroup', 'templateinfo', 'livetemplateinfo', 'iswaitroom', 'issharelock'),
  ...fieldsOf(
    string,
    'isbegindelay',
    'calltimes',
    'isonlycallout',
    'isswitchphone',
    'memtermlimmit',
    'memlist',
  ),
  spnumber: listOf(Spnumber),
  ...fieldsOf(string, 'invitationtxt', 'liveinvitationtxt', 'livepassword', 'confidtype', 'devicetype'),
  ...fieldsOf(string, 'signinid', 'signinstate', 'groupinfo', 'livegroupinfo', 'ishidelivenum'),
  ...fieldsOf(string, 'baselivenumval', 'baselivenummult', 'livedisonlineorsum', 'inliveuserinfo'),
  ...fieldsOf(string, 'liveinvitedesc', 'ischat'),
  isallowfreejoingroup: withDefault(string, '1'),
});
export type MeetingDataModel = TypeOf<typeof MeetingDataModel>;

export const Meminfo = record(fieldsOf(string, 'memid', 'usertel', 'pullurl', 'imagename'));
export type Meminfo = TypeOf<typeof Meminfo>;

/**
 * The data with which the host app joins a meeting on its own screen. Fields that begin with `zoom`, `zaktoken` and
 * `hostkey` are for its meeting engine. "1" in `isoffaudio` and `isoffvideo` joins with microphone and camera off, "1"
 * in `iscreater` means that the user has created the meeting, and "2" in `memtype` joins as a viewer of a webinar.
 */
export const JoinMeetingNativeModel = record({
  ...fieldsOf(
    string,
    'theme',
    'unmute',
    'seqid',
    'zoomuseremail',
    'zoomconfpwd',
    'zoomuserpwd',
    'zoomconfid',
  ),
  ...fieldsOf(
    string,
    'meetingpwd',
    'username',
    'confid',
    'isoffvideo',
    'isoffaudio',
    'conftype',
    'liveseqid',
  ),
  ...fieldsOf(
    string,
    'livepassword',
    'livestreamurl',
    'livestreamkey',
    'livespageurl',
    'zoomdomain',
    'zoomkey',
  ),
  ...fieldsOf(string, 'zoomsecret', 'memtype'),
  memlist: listOf(Meminfo),
  ...fieldsOf(string, 'userid', 'starttime', 'signinid', 'isgroup', 'memid', 'iscreater', 'questionnaireid'),
  ...fieldsOf(
    string,
    'isquestionnaire',
    'sharescreen',
    'telnumber',
    'joinmute',
    'ischat',
    'zaktoken',
    'hostkey',
  ),
  isallowfreejoingroup: withDefault(string, '1'),
});
export type JoinMeetingNativeModel = TypeOf<typeof JoinMeetingNativeModel>;

export const MeetingMemberModel = record(fieldsOf(string, 'useravatar', 'username', 'userid', 'usertel'));
export type MeetingMemberModel = TypeOf<typeof MeetingMemberModel>;

/** The request to join a meeting that runs in the host app. "0" in `isoffvideodevice` or `islisten` is off. */
export const AddMemberModel = record({
  ...fieldsOf(string, 'confid', 'isoffvideodevice'),
  memlist: listOf(MeetingMemberModel),
  uid: anyValue,
  ...fieldsOf(string, 'islisten', 'password', 'appversion'),
});
export type AddMemberModel = TypeOf<typeof AddMemberModel>;
