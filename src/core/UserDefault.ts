import { batch } from '@preact/signals';
import { readJson } from './json';
import { booleanAs, type KeyValueStore, plain, Setting } from './Setting';

const boolean = (key: string, defaultValue = false) => new Setting(key, plain<boolean>(true), defaultValue);
/** One of the user's preferences, stored as "0" or "1". */
const flag = (key: string, defaultValue: boolean) => new Setting(key, booleanAs('0', '1'), defaultValue);
const text = (key: string) => new Setting(key, plain<string | undefined>(''), undefined);
const textOr = (key: string, defaultValue: string) => new Setting(key, plain<string>(''), defaultValue);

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

/**
 * All settings on this device. Don't change their keys, types or defaults, because installed versions have stored them.
 */
export class UserDefault {
  /** True until the user has accepted the privacy terms. */
  isFirstStart = boolean('firststartapp', true);
  loginState = boolean('login_state');
  isDarkTheme = boolean('isDarkTheme');
  isThemeFollowSystem = boolean('isThemeFollowSystem');
  deviceType = new Setting('equipmentType', plain<number>(0), 0);
  isInBackground = boolean('isInBackground');
  isShowInviteAlert = boolean('isShowInviteAlert');
  isInviteing = boolean('isInviteing');
  /** The host app runs a meeting in a screen of its own. */
  isInMeetingHttp = boolean('isInMeetingHttp');
  pushToken = text('pushToken');
  /** An invitation from the push provider that the home page will show, or "". */
  notificationData = text('notificationData');
  androidCBrand = text('cbrand');

  sessionid = text('curren_sessionid');
  userExpireat = textOr('user_expireat', '2099-08-18');
  /** The user's record from the service, as JSON. */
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

  // The next three settings hold lists and maps as JSON strings. Read and write them with the functions in
  // `localLists.ts`.

  meetingHistory = new Setting('MEETING_HISTORY', plain<string[]>([]), []);
  beJoinMeeting = text('beJoinMeeting');
  localCalendar = text('local_calendar');

  /** Joins with the microphone off. */
  joinMeetMute = flag('joinMeetMute', true);
  /** Joins with the camera on. */
  joinMeetVideoOpen = flag('joinMeetVideoOpen', false);
  /** Joins with the loudspeaker instead of the earpiece. Unlike the other flags, "0" means on. */
  joinMeetSpeakerOpen = new Setting('joinMeetSpeakerOpen', booleanAs('1', '0'), false);
  /** Instant meetings get a random number instead of the user's personal one. */
  createMeetRandom = flag('createMeetRandom', false);
  /** New meetings are webinars. */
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

  /**
   * Stores the record of the signed-in user. Fields that are missing or empty in the record keep their stored value.
   */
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
      // the expiry belongs to the token, so the old one stays valid if there is no new token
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

  /** Clears the user's settings, except the phone number, the theme, the calendar entries and the settings of the device. */
  loginOut() {
    const userTel = this.userTel.value ?? '';
    this.cancellationAccount();
    this.userTel.value = userTel;
  }

  /** Like `loginOut`, but also clears the phone number, because the account was closed. */
  cancellationAccount() {
    const kept: unknown[] = [
      this.isDarkTheme,
      this.isThemeFollowSystem,
      this.pushToken,
      this.deviceType,
      this.androidCBrand,
      this.localCalendar, // otherwise the calendar would keep the entries of changed and cancelled meetings
    ];
    batch(() => {
      for (const setting of this.#all) if (!kept.includes(setting)) setting.clear();
      this.isFirstStart.value = false;
    });
  }
}

export const userDefault = new UserDefault();
