import { all, anything, listOf, orElse, record, required, type TypeOf, text, truth } from './record';

const Spnumber = record(all(required(text), 'country', 'country_en'));

/** A meeting that runs in the host app. `confidtype` "2" is a webinar. */
export const MeetingDataModel = record({
  isstart: truth,
  ...all(text, 'confid', 'seqid', 'liveseqid', 'password', 'timestamp', 'starttime', 'accid', 'theme'),
  ...all(text, 'agenda', 'vlayout', 'accname', 'accuserid', 'createuid', 'masteruid', 'speechuid'),
  ...all(text, 'createuname', 'createuavatar', 'folderid', 'userid', 'usertel', 'username', 'useravatar'),
  ...all(text, 'duration', 'notifyduration', 'notifyway', 'conftype', 'maxnum', 'commnum', 'isrecord'),
  ...all(text, 'state', 'willtimes', 'isoffmasvideo', 'isoffmemvideo', 'islisten', 'jointone', 'islive'),
  ...all(text, 'isgroup', 'templateinfo', 'livetemplateinfo', 'iswaitroom', 'issharelock'),
  ...all(text, 'isbegindelay', 'calltimes', 'isonlycallout', 'isswitchphone', 'memtermlimmit', 'memlist'),
  spnumber: listOf(Spnumber),
  ...all(text, 'invitationtxt', 'liveinvitationtxt', 'livepassword', 'confidtype', 'devicetype'),
  ...all(text, 'signinid', 'signinstate', 'groupinfo', 'livegroupinfo', 'ishidelivenum'),
  ...all(text, 'baselivenumval', 'baselivenummult', 'livedisonlineorsum', 'inliveuserinfo'),
  ...all(text, 'liveinvitedesc', 'ischat'),
  isallowfreejoingroup: orElse(text, '1'),
});
export type MeetingDataModel = TypeOf<typeof MeetingDataModel>;

export const Meminfo = record(all(text, 'memid', 'usertel', 'pullurl', 'imagename'));
export type Meminfo = TypeOf<typeof Meminfo>;

/**
 * The data with which the host app joins a meeting on its own screen. Fields that begin with `zoom`, `zaktoken` and
 * `hostkey` are for its meeting engine. "1" in `isoffaudio` and `isoffvideo` joins with microphone and camera off, "1" in
 * `iscreater` means that the user has created the meeting, and "2" in `memtype` joins as a viewer of a webinar.
 */
export const JoinMeetingNativeModel = record({
  ...all(text, 'theme', 'unmute', 'seqid', 'zoomuseremail', 'zoomconfpwd', 'zoomuserpwd', 'zoomconfid'),
  ...all(text, 'meetingpwd', 'username', 'confid', 'isoffvideo', 'isoffaudio', 'conftype', 'liveseqid'),
  ...all(text, 'livepassword', 'livestreamurl', 'livestreamkey', 'livespageurl', 'zoomdomain', 'zoomkey'),
  ...all(text, 'zoomsecret', 'memtype'),
  memlist: listOf(Meminfo),
  ...all(text, 'userid', 'starttime', 'signinid', 'isgroup', 'memid', 'iscreater', 'questionnaireid'),
  ...all(text, 'isquestionnaire', 'sharescreen', 'telnumber', 'joinmute', 'ischat', 'zaktoken', 'hostkey'),
  isallowfreejoingroup: orElse(text, '1'),
});
export type JoinMeetingNativeModel = TypeOf<typeof JoinMeetingNativeModel>;

export const MeetingMemberModel = record(all(text, 'useravatar', 'username', 'userid', 'usertel'));
export type MeetingMemberModel = TypeOf<typeof MeetingMemberModel>;

/** The request to join a meeting that runs in the host app. "0" in `isoffvideodevice` or `islisten` is off. */
export const AddMemberModel = record({
  ...all(text, 'confid', 'isoffvideodevice'),
  memlist: listOf(MeetingMemberModel),
  uid: anything,
  ...all(text, 'islisten', 'password', 'appversion'),
});
export type AddMemberModel = TypeOf<typeof AddMemberModel>;
