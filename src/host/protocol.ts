import type { HistoryDetailModel } from '../api/records/history';
import type { SignInData, SignInMemberListModel } from '../api/records/rollCall';
import type { TemplateModel } from '../api/records/template';
import type { DeviceClass } from '../core/screen';

/**
 * What the application calls of its host, by channel and method. A method takes one value or none; where it can't do
 * what it is asked for it refuses, and so it does with a method that it doesn't know. Any other answer than the one that
 * stands here counts as a refusal.
 *
 * Records that are named but not described here are in `src/api/records/`, the comments say where. All their fields may
 * be absent or null.
 */
export interface HostChannels {
  application: {
    /** 0 phone, 1 pad, 2 TV box: asked at the start and whenever the window changes. */
    checkDevice(): DeviceClass;
    /** Shows the device's home screen; the application goes on behind it. */
    'android/back/desktop'(): void;
    /** Takes the screen back that was given to a page of the application. */
    back(): void;
    exit(how: { code: number }): void;

    /**
     * Runs a meeting in the host's own screen: `JoinMeetingNativeModel` of `hostAppMeeting` as JSON. It comes when somebody
     * accepts an invitation to a meeting that the service keeps for the host, after the person has left any other. A host
     * that can't run it refuses within a second: then the application looks for the meeting among its own. Later the
     * person would be in none.
     */
    joinmeeting(record: string): void;
    /** The service no longer knows the meeting that the host runs. */
    leaveErrorMeeting(nothing: ''): void;
    changeMeetingLayout(layout: HostLayout): void;
    /**
     * A board stands on which people draw: one that the person shares, with its background ("0" white, "1" black,
     * "2" green), or one over another's share. From API level 27 on the host lays its own toolbar over it; one that
     * has none refuses, and the application shows its own.
     */
    gotoShare(board: { isPresbyter: boolean; bgColor?: string }): void;
    endShare(): void;
    /** People want to let the host show that toolbar. */
    getOverlayPermission(): void;
    /** The roll call of the host's meeting, `SignInData` of `rollCall`, and how ending it went. */
    updateSignin(task: { [Key in keyof SignInData]?: SignInData[Key] | null }): void;
    signInStopSuccessful(): void;
    signInStopFailure(reason: string): void;
    /** People leave the list of those who signed in to the running roll call: "systemBack" closes it. */
    signInListBack(): void;

    /** Answers the entry's id, or null when there is none. */
    createLocalCalendarEvent(event: CalendarEvent): string | null;
    updateLocalCalendarEvent(event: CalendarEvent & { calendarid: string }): string | null;
    /** Answers "1" when the entry is gone. */
    deleteLocalCalendarEvent(event: { calendarid: string }): string;
  } & RoomCards;

  device: {
    getDeviceInfo(): DeviceInfo;
  };

  /** `storage` is asked for below API level 30 only. Camera and microphone are asked for by the web view. */
  permissions: {
    /** Asks people unless they have decided; `reason` is told to them. */
    request(permission: { name: Permission; reason?: string }): PermissionAnswer;
    /** Opens the application's page in the system's settings. */
    openSettings(): void;
  };

  cookies: {
    /**
     * Lets pictures and recordings of another server be fetched: its `address`, and the cookie for it as a server sends
     * it, "sessionid=...; path=...; secure; samesite=none". Told at each start, and whenever somebody signs in or out.
     */
    set(cookie: { address: string; cookie: string }): void;
  };

  /** Contents are Base64. */
  files: {
    /** The application's own directory on the external storage. */
    getExternalStorageDirectory(): string;
    /** Writes a file whole or not at all, over an earlier one, and the folders that its path lacks. */
    write(file: { path: string; content: string }): void;
    /** Shows a file in whatever opens its kind. */
    open(file: { path: string }): void;
    /** Puts a picture among the device's photos. */
    saveToGallery(picture: { name: string; content: string }): void;
  };

  contacts: {
    /** The whole address book, by given name. */
    getContacts(): Contact[];
  };

  clipboard: {
    getText(): string;
    setText(text: string): void;
  };

  /** Which ways the application may be turned. */
  orientation: {
    lock(ways: { landscape: boolean; portrait: boolean }): void;
  };

  /** The system's own bars: the application shows through the upper one, the lower one has this colour. */
  systemBars: {
    show(style: { icons: 'dark' | 'light'; navigationBar: string }): void;
  };

  /**
   * Where the sound goes. An output is called "speaker", "earpiece", or by a name with "bluetooth", "headset" or
   * "headphones" in it. When it goes elsewhere, or an output comes or goes, the host tells "routeChanged".
   * Between speaker and earpiece `enableSpeakerphone` switches; where there is no earpiece the sound stays where it is.
   */
  audioRoute: {
    /** Whoever refuses keeps the outputs that the web view names. The `label` is for people. */
    getAudioOutputs(): { deviceId: string; label: string }[];
    /** Answers a `deviceId`. */
    selectedAudioOutput(): string;
    enableSpeakerphone(speaker: { enable: boolean }): void;
    selectAudioOutput(output: { deviceId: string }): void;
  };

  /** Keeps a meeting running behind other applications, see the README; each answers whether that went well. */
  backgroundExecution: {
    /** What the notification looks like: "android.notificationTitle" and the others of `platform/backgroundExecution`. */
    initialize(notification: { [setting: string]: string | number | boolean }): boolean;
    enableBackgroundExecution(): boolean;
    disableBackgroundExecution(): boolean;
  };

  /** As long as it is kept on, the screen does not go dark by itself: a web view can't see to that. */
  screenLight: {
    keep(state: { on: boolean }): void;
  };

  /** While it is blocked the device takes no pictures of the screen. */
  captureBlocking: {
    set(state: { blocked: boolean }): void;
  };

  resourceUsage: {
    /** The application's share of the processor in percent, and memory in kilobytes. */
    getResourceUsage(): { cpuInUseByApp?: number; memoryInUseByApp: number; allMemory: number };
  };

  /** The challenge that keeps machines from asking for codes. A TV needs none. */
  captcha: {
    /** For the library of the challenge's own maker: `captcha_id` is the customer, the others are its look and patience. */
    init(options: { captcha_id: string; [option: string]: unknown }): void;
    /** Answers what the library did, for the service to check, or null when people have closed the challenge. */
    show(): { validate: string } | null;
  };

  fileLog: {
    logThis(line: {
      tag: string;
      subTag: string;
      logMessage: string;
      level: 'INFO' | 'WARNING' | 'ERROR' | 'SEVERE';
    }): void;
  };

  crashReports: {
    /** Answers a text, which nobody reads. */
    initBugly(service: { appId: string; channel: null }): string;
    setUserId(user: { userId: string }): void;
    putUserData(data: { key: string; value: string }): void;
    postCatchedException(crash: { crash_message: string; crash_detail: string }): void;
  };
}

/** What the host tells without being asked. */
export interface HostEvents {
  /** On "application": the whole link that the application was opened with, also while it runs. */
  link: string;
  /** On "audioRoute". */
  routeChanged: undefined;
}

/**
 * The room's notices: the host shows them while a whiteboard covers the room. Once it has refused one, the application
 * shows them all.
 */
export interface RoomCards {
  showWait(card: { top: string; bottom: string }): void;
  showChat(card: { sendName: string; receiveName: string; content: string }): void;
  showHand(card: { isNormalMember: boolean; handCount: string }): void;
  showGroupStart(): void;
  showGroupEnd(): void;
  showGroupMove(group: { name: string; uuid: string }): void;
  showGroupInvite(text: string): void;
  showGroupBroadCast(text: string): void;
  hideWait(): void;
  hideChat(): void;
  hideHand(): void;
  hideGroupStart(): void;
  hideGroupEnd(): void;
  hideGroupMove(): void;
  hideGroupInvite(): void;
  hideGroupBroadCast(): void;
}

/**
 * What the host may call at any time, on "application"; without an answer here it gets none, once it is done. What the
 * application doesn't know, method or page, it answers with null at once.
 */
export interface ApplicationMethods {
  /** The device's back key. */
  systemBack(): void;
  /** Opens a page and answers its result once it is closed; before the privacy terms were agreed to null, at once. */
  openRoute(page: { name: string; arguments?: unknown }): unknown;
  /** The same for a host that needs no result: it is answered at once, and "back" is called when the page has closed. */
  pushPadPage(page: { name: string; arguments?: unknown }): void;

  savePushToken(token: string): void;
  /** The person signed in elsewhere and has to sign in again here. */
  pushTokenExpired(): void;
  /**
   * An invitation was pushed: it rings, at the latest when the application has started. `createuname` is who calls,
   * `username` what the person is called in that meeting, else by their own name.
   */
  invitePush(invitation: { confid: string; createuname?: string; username?: string }): void;
  /**
   * The person has accepted an invitation in a screen of the host: calls "joinmeeting", or goes on into the application's
   * own room. `meetingId` is the meeting's number, `createuname` what the person is called there.
   */
  answerInvite(invitation: { meetingId: string; createuname?: string }): void;

  /**
   * The host's meeting has begun: `confStarted` goes on to the service. `zoomuid` is who the person is for the meeting's
   * engine; by that they come into the group that they chose.
   */
  EnterMeetingConfirm(meeting: {
    confStarted: { confid: string; zoomuid: string; [more: string]: unknown };
    signinid?: string;
  }): void;
  ChangeHost(member: HostMember): Reply;
  /** The group that the person is in from now on. */
  UpdateGid(group: string): void;
  LeaveGroup(member: { confid: string; zoomuid: string }): void;
  /** The meeting's engine failed: people are told, then calls "exit". */
  zoomFailure(reason: string | number): void;
  /** The roll call of the meeting: calls "updateSignin". */
  QuerySignIn(task: string): void;
  /** Calls "signInStopSuccessful" or "signInStopFailure". */
  SigInStopHttpAction(task: { confid: string; signinid: string }): void;

  /** For viewers of the host's webinar. */
  EnterLiveMeetingConfirm(viewer: HostMember): Reply;
  LeaveLiveMeetingConfirm(viewer: HostMember): Reply;
  LiveMeetingHealthCheck(viewer: HostMember): Reply;
  LiveMeetingMemberJoinGroup(viewer: HostMember): void;
  LiveMeetingRaiseHand(viewer: HostMember): Reply;
  LiveMeetingHandDown(viewer: HostMember): Reply;
  LiveMeetingAllHandDown(webinar: { meetingid: string }): void;
  LiveMeetingExpression(message: {
    content: string;
    tomeetingid: string;
    frommemid: string;
    fromusername: string;
  }): Reply;
}

/** What the host may call while the page stands that it concerns; answered with null at once, whatever comes of it. */
export interface PageMethods {
  /** "/MeetingLayout" */
  initMeetingLayout(layout: HostLayout): void;

  /** "/MeetingCountDown" */
  initCountDownHandle(countDown: HostCountDown): void;

  /** "/LiveMeetChat": who the person is there, and what was written so far, a list of `LiveChatModel` of `member` as JSON. */
  initLiveChat(chat: {
    memid: string;
    meetingid: string;
    username: string;
    /** "1" lets viewers write. */
    chatScope?: string;
    liveChatData?: string;
  }): void;
  /** A new message, such a record as JSON; also the person's own. */
  liveChatData(message: string): void;
  changeChatScope(scope: string): void;

  /** "/SignIn": the roll call to change, in place of the one that is shown. */
  initSignIn(task: GivenTask): void;

  /** "/HistoryMeetSignInList": the running roll call; anew when that has changed. "1" is true, "0" is not. */
  initSigninMemberList(rollCall: {
    signinid: string;
    isLive: string;
    signInDidEnd: string;
    confid: string;
  }): void;

  /** "/InMeeting": what people pressed on the room's notices. */
  agreeAllWaitingRoom(): void;
  gotoWaitingRoom(): void;
  gotoHand(): void;
  gotoChat(): void;
  joinGroup(joins: boolean): void;
  gotoMainMeeting(): void;
  gotoMoveGroup(group: { name: string; uuid: string }): void;
  hostJoinGroup(): void;
  hostNeglectGroup(): void;
  closeGroupBroadcast(): void;

  /**
   * While a board stands: what people picked on the host's toolbar. Tools, colours and backgrounds have the names of
   * `screens/meeting/whiteboard/choices.ts`, widths are 1 to 5. "clear" and "save" are tools as well.
   */
  toolStyleChange(tool: string): void;
  penWidthChange(width: number): void;
  penColorChange(colour: string): void;
  bgColorChange(background: string): void;
  /** Whether viewers may draw along. */
  canDrawChange(isAllowed: boolean): void;
  /** People want to stop: who shares the board is asked first, a viewer leaves it. */
  endShare(): void;
  /** The toolbar needs a permission: people are asked, and "getOverlayPermission" is called when they agree. */
  requestOverlayPermission(): void;
  /** It can't be shown: the application shows its own. */
  getPermissionFail(): void;
}

/**
 * The pages made for the host to open, with what they take and answer; closed without a result they answer null. Those
 * of a recurring meeting lose with "systemBack" what was chosen, which their own arrow hands over.
 */
export interface HostRoutes {
  /** A way home. */
  '/goToClient'(): void;
  /** Shows nothing and closes at once: "pushPadPage" works without it. */
  '/MeetingPadTransition'(): void;

  /** The person's recorded meetings, to play them. */
  '/HistoryMeetRecordList'(): void;

  /** Lets people choose among these pictures and the device's own. */
  '/SelectPhotoAlbums'(photos?: { pictures?: Picture[] }): Picture[];
  '/SelectPhoto'(photos?: { pictures?: Picture[] }): Picture[];
  '/PicturePreview'(photos?: { pictures?: Picture[] }): Picture[];

  /** Lets people choose one of their breakout groups' templates, of `template`; closed with "无", it answers null. */
  '/SelectMeetingGroup'(chosen?: TemplateModel): TemplateModel;

  /** Of the host's own meeting screen. Flags are "1" and "0"; `role` is 1 for the host, 2 a co-host, 3 anybody else. */
  '/MeetingHomeMoreSet'(meeting?: {
    isLive?: string;
    role?: number;
    israisehand?: string;
    isCountDown?: string;
  }): MoreAction;
  /** "0" nobody shares, "1" somebody whom the person watches, "2" the person, "3" somebody whom they have left. */
  '/MeetingShareAlert'(share: { shareState: string }): ShareAction;
  '/MeetinginviteAlert'(): InviteAction;
  /** On a phone "changeMeetingLayout" is called in place of an answer, and the page stays until "systemBack". */
  '/MeetingLayout'(layout?: HostLayout): HostLayout;
  /** The length that it shows is the one last chosen in the application. */
  '/MeetingCountDown'(countDown: HostCountDown): 'pauseCountDown' | 'continueCountDown' | 'finishCountDown';
  /** Lets people choose somebody of the address book. */
  '/contactSelect'(how: { type: 'single' }): { name: string; phone: string };
  /** Calls a SIP or H.323 room system into a meeting that the application runs; answers 1 when one was paired. */
  '/SipInvite'(): 1;
  /** Whom the viewers of the host's webinar may write to: 4 nobody, 2 everybody. */
  '/MeetChatSet'(webinar: { isLive: true; chatScope: number }): number;
  /** Chooses the watermark of a share: 0 is none, 1 one line, 2 several lines. */
  '/WaterMarkSet'(how?: { waterMarkMode: number }): number;
  /** Tries out a meeting with the customer service. */
  '/JoinCustomerServiceMeeting'(): void;
  /** Calls "back" when people want to leave it. */
  '/LiveMeetChat'(): void;

  /** Makes a roll call, or changes that with this id; answers the id. */
  '/SignIn'(task?: string | GivenTask): string;
  /** Whom a webinar's roll call asks: "全体参会人", "全体观众" or "全体参会人和观众". A panel over a running meeting. */
  '/SelectMemberRangePage'(range?: { isMeeting?: boolean; memberSelected?: string }): string;
  /**
   * Who signed in: of a meeting that is over, as the service sends both (`history`, `rollCall`), else
   * "initSigninMemberList" follows.
   */
  '/HistoryMeetSignInList'(past?: { meetData: HistoryDetailModel; signInData: SignInMemberListModel }): void;

  /** What kind of survey people want to begin. */
  '/SelectSurveyType'(): '' | 'exam';
  /** The place of a survey, or of an "exam". With "SurveyShowType.inMeeting" it calls "back" when people leave it. */
  '/SurveyList'(survey?: { showType?: string; type?: string; surveyId?: string; seqId?: string }): void;

  /**
   * Writes and publishes the minutes of a meeting that is over, or shows them, to be saved as a picture. To publish them,
   * `detailModel` needs its "seqid".
   */
  '/CreateMeetingSummary'(past: { detailModel: HistoryDetailModel; memberCount?: number }): void;
  '/MeetingSummaryPreview'(past: { detailModel: HistoryDetailModel; memberCount?: number }): void;

  /** The start of a meeting, more than half an hour from now, on a TV. Dates are texts: "2024-03-05 09:07:03". */
  '/TvSelectCalendar'(start?: string): string;
  /**
   * How a meeting comes again: 0 to 5 for not, daily, on workdays, weekly, monthly or by a rule of one's own. Without a
   * start these pages begin with now.
   */
  '/SelectCycleType'(recurrence?: { cycleType: number; cycleInfo?: CustomRule | null; startTime?: string }): {
    cycleType: number;
    cycleInfo: CustomRule | null;
  };
  '/CustomCycle'(recurrence?: { cycleInfo?: CustomRule | null; startTime?: string }): CustomRule;
  /** When that ends. */
  '/CycleEndTime'(end?: {
    defaultEndTime?: string;
    startTime?: string;
    cycleEnd?: CycleEndPair;
  }): CycleEndPair;
}

/** A roll call, or a new one without an id; "1" for that of a webinar. */
export interface GivenTask {
  signinID: string;
  isLive: string;
  confid: string;
}

/** Somebody in a meeting that the host runs: its number, and the `memid` of "joinmeeting". */
type HostMember = { meetingid: string; memid: string };

/** The service's own reply to the request that follows. */
type Reply = unknown;

/** Tiles on a page, "4", "6" or "9"; "1" while pages turn by themselves, and after how many seconds. */
interface HostLayout {
  layoutType: string;
  polling: string;
  pollTime: string;
}

/** "0" runs, "1" is paused, "2" and "3" the same once the time is up; then also the seconds since, as text. */
interface HostCountDown {
  state: string;
  timeOutCount?: string;
}

/** The address is one of the web, or the picture itself as a data address. */
interface Picture {
  name: string;
  url: string;
}

/** Every so many days (1), weeks (2) or months (3 and 4). */
export interface CustomRule {
  cycleInterval: number;
  cycleCustomType: number;
  /** Of weeks their weekdays, 1 is Monday; of months their days, or with 4 [3, 5] for the third Friday, 6 for the last. */
  cycleCustomOption: number[];
}

/** On the last day, in milliseconds since 1970; or after so many meetings. */
export type CycleEndPair = [kind: 0, end: number] | [kind: 1, count: number];

export interface DeviceInfo {
  manufacturer: string;
  model: string;
  /** The system's API level. */
  sdkInt: number;
  /** Stays the same as long as the application is installed. */
  id: string;
}

export type Permission = 'storage' | 'contacts' | 'calendar';
/** The last one: people refused, and the device doesn't ask them again. */
export type PermissionAnswer = 'granted' | 'denied' | 'permanentlyDenied';

export interface Contact {
  name: string;
  phones: string[];
}

/** Dates are local: "2024-03-05 09:07:03". */
export interface CalendarEvent {
  theme: string;
  confid: string;
  startDate: string;
  endDate: string;
}

/** What people chose on the more sheet. */
export type MoreAction =
  | 'gotoInvite'
  | 'gotoChat'
  | 'gotoGroup'
  | 'GoToCreateGroup'
  | 'startRecord'
  | 'pauseRecord'
  | 'continueRecord'
  | 'finishRecord'
  | 'gotoMeetingLayout'
  | 'gotoCreateCountDown'
  | 'gotoSet'
  | 'selfHandDown';

/** What people chose on the sheet of invitations. */
export type InviteAction = 'phoneInvite' | 'contactInvite' | 'copyInvite';

/** What people chose on the sheet of a share. */
export type ShareAction = 'startShare' | 'stopShare' | 'quitShare' | 'goBackShare';
