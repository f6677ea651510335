import { batch } from '@preact/signals';
import { readJson } from './json';
import { type KeyValueStore, plain, Setting, written } from './Setting';

const truth = (key: string, absent = false) => new Setting(key, plain<boolean>(true), absent);
/** A switch of the person's preferences. */
const flag = (key: string, absent: boolean) => new Setting(key, written('0', '1'), absent);
const text = (key: string) => new Setting(key, plain<string | undefined>(''), undefined);
const textOr = (key: string, absent: string) => new Setting(key, plain<string>(''), absent);

type UserField =
  | 'id'
  | 'utel'
  | 'username'
  | 'avatar'
  | 'gender'
  | 'token'
  | 'birthday'
  | 'activitytimeout'
  | 'adress'
  | 'uemail'
  | 'webpage'
  | 'department'
  | 'depposition'
  | 'company'
  | 'meetingid'
  | 'addgroupcheck'
  | 'mnumber'
  | 'passmodifyat';

/** Everything that the application remembers on this device. The keys, kinds and defaults are a fixed format. */
export class UserDefault {
  /** True until the privacy terms were agreed to. */
  isFirstStart = truth('firststartapp', true);
  loginState = truth('login_state');
  isDarkTheme = truth('isDarkTheme');
  isThemeFollowSystem = truth('isThemeFollowSystem');
  deviceType = new Setting('equipmentType', plain<number>(0), 0);
  isInBackground = truth('isInBackground');
  isShowInviteAlert = truth('isShowInviteAlert');
  isInviteing = truth('isInviteing');
  /** The host runs a meeting of its own. */
  isInMeetingHttp = truth('isInMeetingHttp');
  pushToken = text('pushToken');
  /** A pushed invitation that waits for the home page; "" when there is none. */
  notificationData = text('notificationData');
  androidCBrand = text('cbrand');

  sessionid = text('curren_sessionid');
  userExpireat = textOr('user_expireat', '2099-08-18');
  /** The record of who is signed in, as JSON. */
  allLoginInfo = text('all_userinfo');
  userid = text('user_id');
  userTel = text('user_tel');
  userName = text('user_name');
  userAvatar = text('user_avatar');
  userGender = text('user_gender');
  userBirthday = text('user_birthday');
  userAdress = text('user_adress');
  userEmail = text('user_email');
  userDepartment = text('user_department');
  userDepposition = text('user_depposition');
  userCompany = text('user_company');
  workNumber = text('user_worknumber');
  userMeetingid = textOr('user_meetingid', '');
  userWebpageList = text('user_webpage_list');
  passmodifyat = text('user_passmodifyat');
  addgroupcheck = text('Addgroup_check');
  userTelList = text('user_tel_list');
  /** The chosen account package, as JSON. */
  userSelectAccount = text('userSelectAccount');

  /** Lists and maps with texts of JSON in them: `localLists.ts` reads and writes them. */
  meetingHistory = new Setting('MEETING_HISTORY', plain<string[]>([]), []);
  beJoinMeeting = text('beJoinMeeting');
  localCalendar = text('local_calendar');

  /** Join with the microphone off. */
  joinMeetMute = flag('joinMeetMute', true);
  /** Join with the camera on. */
  joinMeetVideoOpen = flag('joinMeetVideoOpen', false);
  /** Join with the loudspeaker, not the earpiece; the one setting where "0" is on. */
  joinMeetSpeakerOpen = new Setting('joinMeetSpeakerOpen', written('1', '0'), false);
  /** The service chooses the number of an instant meeting; else it is the person's own. */
  createMeetRandom = flag('createMeetRandom', false);
  /** An instant meeting is a webinar. */
  createMeetType = flag('createMeetType', false);
  joinMeetPrompt = flag('joinMeetPrompt', false);
  joinMeetShowName = flag('joinMeetShowName', false);
  showNoVideoMember = flag('showNoVideoMember', true);
  showMineView = flag('showMineView', true);
  videoPreview = flag('videoPreview', true);
  showJoinMeetTime = flag('showJoinMeetTime', true);
  showChatPrompt = flag('showChatPrompt', true);
  speakCountDownTime = textOr('speakCountDownTime', '60');
  speakTimeoutSet = flag('speakTimeoutSet', false);

  get #all(): Pick<Setting<undefined>, 'open' | 'clear'>[] {
    return Object.values(this).filter((field) => field instanceof Setting);
  }

  open(store: KeyValueStore) {
    batch(() => {
      for (const setting of this.#all) setting.open(store);
    });
  }

  /** Remembers who signed in. A field that the record leaves out or empty keeps what was stored. */
  saveLoginInfo({ token, ...user }: { [field in UserField]?: string | number | null }) {
    const keep = (
      setting: Setting<string | undefined> | Setting<string>,
      value: unknown,
      evenEmpty = false,
    ) => {
      if (value !== undefined && value !== null && (evenEmpty || value !== '')) setting.value = String(value);
    };
    const stored = readJson<object>(this.allLoginInfo.value);
    const given = Object.entries(user).filter(([, value]) => value !== undefined && value !== null);
    batch(() => {
      this.loginState.value = true;
      this.allLoginInfo.value = JSON.stringify({ ...stored, ...Object.fromEntries(given) });
      keep(this.userid, user.id);
      keep(this.userTel, user.utel);
      keep(this.userName, user.username, true);
      keep(this.userAvatar, user.avatar, true);
      keep(this.userGender, user.gender);
      keep(this.sessionid, token);
      keep(this.userBirthday, user.birthday);
      // without a token, the response says nothing about the sign-in in use
      keep(this.userExpireat, token && user.activitytimeout);
      keep(this.userAdress, user.adress, true);
      keep(this.userEmail, user.uemail, true);
      keep(this.userWebpageList, user.webpage);
      keep(this.userDepartment, user.department, true);
      keep(this.userDepposition, user.depposition, true);
      keep(this.userCompany, user.company, true);
      keep(this.userMeetingid, user.meetingid);
      keep(this.addgroupcheck, user.addgroupcheck);
      keep(this.workNumber, user.mnumber, true);
      keep(this.passmodifyat, user.passmodifyat, true);
    });
  }

  /** Forgets the user, but not the phone number, the look of the application and what belongs to the device. */
  loginOut() {
    const userTel = this.userTel.value ?? '';
    this.cancellationAccount();
    this.userTel.value = userTel;
  }

  /** Like `loginOut`, after the account was closed: the phone number goes as well. */
  cancellationAccount() {
    const kept: unknown[] = [
      this.isDarkTheme,
      this.isThemeFollowSystem,
      this.pushToken,
      this.deviceType,
      this.androidCBrand,
    ];
    batch(() => {
      for (const setting of this.#all) if (!kept.includes(setting)) setting.clear();
      this.isFirstStart.value = false;
    });
  }
}

export const userDefault = new UserDefault();
