import type { HistoryDetailModel } from '../api/records/history';
import type { SignInData, SignInMemberListModel } from '../api/records/rollCall';
import type { TemplateModel } from '../api/records/template';
import type { DeviceClass } from '../core/screen';

/**
 * The methods that the application calls in the host app, by channel. A method gets one argument or none, and returns a
 * result or nothing (`null` in the response). The host app rejects calls that it can't carry out, and methods that it
 * doesn't know. The application treats a result of another type like a rejected call.
 *
 * "The host app" is the native application around the web view. "The host" is the member who leads a meeting.
 */
export interface HostChannels {
  application: {
    /** Returns 0 for a phone, 1 for a pad, 2 for a TV box. Called at each start and when the window size changes. */
    checkDevice(): DeviceClass;
    /** Shows the device's home screen. The application continues in the background. */
    'android/back/desktop'(): void;
    /** Brings the host app's own screen to the front, because the user has left a page that the host app had opened. */
    back(): void;
    /** Ends the host app. */
    exit(how: { code: number }): void;

    /**
     * Only for host apps with a meeting screen of their own; all others reject it. Joins a meeting there. `record` is
     * the service's join response as JSON, with the credentials for that screen's media engine.
     *
     * Called when the user accepts an invitation to such a meeting. The application has then left its own meeting. If
     * the host app doesn't reject the call within a second, the application takes the meeting as joined.
     */
    joinmeeting(record: string): void;
    /** The service doesn't know the meeting that the host app's own screen shows. */
    leaveErrorMeeting(nothing: ''): void;
    /** The user has chosen a layout in "/MeetingLayout" on a phone. */
    changeMeetingLayout(layout: HostLayout): void;
    /**
     * A whiteboard has opened. From API level 27 on the host app can show a toolbar of its own over it, which calls
     * "toolStyleChange" and the methods below that. A host app without one rejects this call, and the application shows
     * its own toolbar.
     *
     * `isPresbyter` is true if the user shares the board, and false if they draw on another member's share. `bgColor`
     * is "0" for white, "1" for black, "2" for green.
     */
    gotoShare(board: { isPresbyter: boolean; bgColor?: string }): void;
    /** The whiteboard has closed: remove the toolbar. Also called at each start. */
    endShare(): void;
    /** The user has agreed to grant the overlay permission: open the system's settings for it. */
    getOverlayPermission(): void;
    /**
     * The roll call of the host app's meeting: its `id`, `state`, `ctype` and `timing`; `issign` is "1" if the user has
     * signed in.
     */
    updateSignin(task: { [Key in keyof SignInData]?: SignInData[Key] | null }): void;
    /** The roll call has ended. */
    signInStopSuccessful(): void;
    /** The roll call couldn't be ended. */
    signInStopFailure(reason: string): void;
    /** The user leaves "/HistoryMeetSignInList" of a running roll call. The host app closes it with "systemBack". */
    signInListBack(): void;

    /** Returns the id of the new calendar entry, or null if it wasn't created. */
    createLocalCalendarEvent(event: CalendarEvent): string | null;
    /** Returns the id, or null if the calendar has no such entry any more. */
    updateLocalCalendarEvent(event: CalendarEvent & { calendarid: string }): string | null;
    /** Returns "1" if the calendar doesn't have the entry any more. */
    deleteLocalCalendarEvent(event: { calendarid: string }): string;
  } & RoomCards;

  device: {
    getDeviceInfo(): DeviceInfo;
  };

  /** Camera and microphone aren't requested here, but by the web view (`onPermissionRequest` on Android). */
  permissions: {
    /**
     * Requests a permission from the user, unless it is already granted or permanently denied. `reason` is a text for
     * the user. "storage" is requested only below API level 30.
     */
    request(permission: { name: Permission; reason?: string }): PermissionAnswer;
    /** Opens the page of the host app in the system's settings. */
    openSettings(): void;
  };

  cookies: {
    /**
     * Sets a cookie, so that the web view can load avatars and recordings. `cookie` has the format of a `Set-Cookie`
     * header: "sessionid=TOKEN; path=...; secure; samesite=...". Called for two addresses at each start, and whenever
     * the token changes. That can happen each time the home page appears. The token is empty after the sign-out.
     */
    set(cookie: { address: string; cookie: string }): void;
  };

  /** File contents are Base64. */
  files: {
    /** Returns the path of the host app's own directory on the external storage. */
    getExternalStorageDirectory(): string;
    /** Writes a whole file, creates missing folders, and replaces an existing file. */
    write(file: { path: string; content: string }): void;
    /** Opens a file in the system's viewer for its type. */
    open(file: { path: string }): void;
    /** Adds a picture to the device's photos. */
    saveToGallery(picture: { name: string; content: string }): void;
  };

  contacts: {
    /** Returns the whole address book, sorted by name. */
    getContacts(): Contact[];
  };

  clipboard: {
    getText(): string;
    setText(text: string): void;
  };

  orientation: {
    /** Allows landscape (both ways), portrait, or both. */
    lock(orientations: { landscape: boolean; portrait: boolean }): void;
  };

  systemBars: {
    /**
     * Sets the colour of the icons in both system bars, and the background of the navigation bar. The status bar is
     * transparent.
     */
    show(style: { icons: 'dark' | 'light'; navigationBar: string }): void;
  };

  /**
   * The audio output. Its `deviceId` is "speaker" or "earpiece", or it contains "bluetooth", "headset" or "headphones".
   * The host app sends the event "routeChanged" when the output changes, and when one is connected or disconnected.
   *
   * Since Android 12, a headset is only visible with the Bluetooth permission (`BLUETOOTH_CONNECT`). The application
   * doesn't request it: the host app does, at the latest when "getAudioOutputs" is called.
   */
  audioRoute: {
    /** Returns all outputs. If the host app rejects this, the application uses the outputs that the web view lists. */
    getAudioOutputs(): { deviceId: string; label: string }[];
    /** Returns the `deviceId` of the current output. */
    selectedAudioOutput(): string;
    /** Switches between speaker and earpiece. On a device without an earpiece, nothing changes. */
    enableSpeakerphone(speaker: { enable: boolean }): void;
    selectAudioOutput(output: { deviceId: string }): void;
  };

  /**
   * Keeps a meeting running while another application is in front, see README.md. Each method returns whether it
   * succeeded.
   */
  backgroundExecution: {
    /**
     * Called at each start. Prepares the notification of the foreground service. The settings are
     * "android.notificationTitle", "android.notificationText", "android.notificationImportance" (2),
     * "android.notificationIconName", "android.notificationIconDefType", "android.enableWifiLock", "android.showBadge"
     * and "android.shouldRequestBatteryOptimizationsOff". If this is rejected, the application tries again in a
     * meeting.
     */
    initialize(notification: { [setting: string]: string | number | boolean }): boolean;
    enableBackgroundExecution(): boolean;
    /** Also called at each start, even if nothing is enabled. */
    disableBackgroundExecution(): boolean;
  };

  screenLight: {
    /** Keeps the screen on, or lets it turn off again. Called with `false` at each start. */
    keep(state: { on: boolean }): void;
  };

  captureBlocking: {
    /** Prevents screenshots and screen recordings (`FLAG_SECURE` on Android). Called with `false` at each start. */
    set(state: { blocked: boolean }): void;
  };

  resourceUsage: {
    /** Returns the host app's CPU usage in percent, and memory in kilobytes. Used in quality reports. */
    getResourceUsage(): { cpuInUseByApp?: number; memoryInUseByApp: number; allMemory: number };
  };

  /** The captcha before a verification code is sent. Not used on a TV. */
  captcha: {
    /** The options are for the captcha provider's library. `captcha_id` identifies the customer. */
    init(options: { captcha_id: string; [option: string]: unknown }): void;
    /**
     * Shows the captcha. Returns the library's result, which the service verifies, or null if the user has closed the
     * captcha.
     */
    show(): { validate: string } | null;
  };

  /**
   * The log for support, which can only be found here: the application doesn't store it. Write one text file per day to
   * a folder that users can open, with a time stamp before each line. Start a new file after 2 MB, and delete files
   * after 14 days. The lines contain no passwords or tokens.
   */
  fileLog: {
    logThis(line: {
      tag: string;
      subTag: string;
      logMessage: string;
      level: 'INFO' | 'WARNING' | 'ERROR' | 'SEVERE';
    }): void;
  };

  /** A crash-report service. The application ignores all results. */
  crashReports: {
    initBugly(service: { appId: string; channel: null }): string;
    setUserId(user: { userId: string }): void;
    putUserData(data: { key: string; value: string }): void;
    postCatchedException(crash: { crash_message: string; crash_detail: string }): void;
  };
}

/** The events that the host app sends. */
export interface HostEvents {
  /** On "application": the user has opened a link of the host app. The value is the whole URL. */
  link: string;
  /** On "audioRoute". */
  routeChanged: undefined;
}

/**
 * The notices of a meeting. While a whiteboard with the host app's toolbar covers the room, the host app shows them as
 * floating cards. If it rejects one of these calls, the application shows all notices itself.
 */
export interface RoomCards {
  /** Members are in the waiting room. */
  showWait(card: { top: string; bottom: string }): void;
  /** A chat message has arrived. */
  showChat(card: { sendName: string; receiveName: string; content: string }): void;
  /** Members have raised their hands. `isNormalMember` is true if the user isn't host or co-host. */
  showHand(card: { isNormalMember: boolean; handCount: string }): void;
  /** The user can join their breakout group. */
  showGroupStart(): void;
  /** The breakout groups end soon. */
  showGroupEnd(): void;
  /** The host wants to move the user to another group. */
  showGroupMove(group: { name: string; uuid: string }): void;
  /** A group asks the host to join. */
  showGroupInvite(text: string): void;
  /** The host has sent a message to all groups. */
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
 * The methods that the host app can call at any time, on the channel "application". The response comes when the method
 * has finished. Unknown methods and pages return null at once, and so does a page without the arguments that it needs.
 */
export interface ApplicationMethods {
  /** The user has pressed the device's back key. */
  systemBack(): void;
  /**
   * Opens a page. Returns its result when it closes. Before the user has accepted the privacy terms, it returns null at
   * once.
   */
  openRoute(page: { name: string; arguments?: unknown }): unknown;
  /** Opens a page, and responds at once. When the page has closed, the application calls "back". */
  pushPadPage(page: { name: string; arguments?: unknown }): void;

  /** Sets the token with which the service reaches this device through a push provider, such as FCM. */
  savePushToken(token: string): void;
  /** The user has signed in on another device and has to sign in again here. */
  pushTokenExpired(): void;
  /**
   * An invitation has arrived through the push provider. The application rings, if necessary after it has started.
   * `confid` is the meeting number, `createuname` the name of the caller, and `username` the user's name in that
   * meeting (default: their own name).
   */
  invitePush(invitation: { confid: string; createuname?: string; username?: string }): void;
  /**
   * The user has accepted an invitation in a screen of the host app. The application joins the meeting, or calls
   * "joinmeeting". `meetingId` is the meeting number, `createuname` the user's name in that meeting.
   */
  answerInvite(invitation: { meetingId: string; createuname?: string }): void;

  // The following methods are for host apps with a meeting screen of their own.

  /**
   * The user has joined the meeting in the host app's screen. `confStarted` is passed on to the service. `zoomuid`
   * identifies the user in the media engine. If the user has chosen a breakout group, they are added to it.
   */
  EnterMeetingConfirm(meeting: {
    confStarted: { confid: string; zoomuid: string; [more: string]: unknown };
    signinid?: string;
  }): void;
  /** Makes another member the host. */
  ChangeHost(member: HostMember): Reply;
  /** The user is now in the breakout group with this id. */
  UpdateGid(group: string): void;
  LeaveGroup(member: { confid: string; zoomuid: string }): void;
  /** The media engine has failed. The application shows an error, then calls "exit". */
  zoomFailure(reason: string | number): void;
  /** Requests the state of a roll call by its id. The application calls "updateSignin". */
  QuerySignIn(task: string): void;
  /** Ends a roll call. The application calls "signInStopSuccessful" or "signInStopFailure". */
  SigInStopHttpAction(task: { confid: string; signinid: string }): void;

  // The following methods are for the viewers of a webinar in the host app's meeting screen.

  EnterLiveMeetingConfirm(viewer: HostMember): Reply;
  LeaveLiveMeetingConfirm(viewer: HostMember): Reply;
  LiveMeetingHealthCheck(viewer: HostMember): Reply;
  LiveMeetingMemberJoinGroup(viewer: HostMember): void;
  LiveMeetingRaiseHand(viewer: HostMember): Reply;
  LiveMeetingHandDown(viewer: HostMember): Reply;
  LiveMeetingAllHandDown(webinar: { meetingid: string }): void;
  /** Sends an emoji to the chat. */
  LiveMeetingExpression(message: {
    content: string;
    tomeetingid: string;
    frommemid: string;
    fromusername: string;
  }): Reply;
}

/** The methods that the host app can call while a certain page is open. They return null at once. */
export interface PageMethods {
  /** "/MeetingLayout": sets the current layout. */
  initMeetingLayout(layout: HostLayout): void;

  /** "/MeetingCountDown": sets the current state. */
  initCountDownHandle(countDown: HostCountDown): void;

  /**
   * "/LiveMeetChat": sets the user and the earlier messages. `chatScope` is "1" if viewers may write. `liveChatData` is
   * a JSON array of messages: `{ content, frommemid, fromusername, tomemid, tousername, tomeetingid }`.
   */
  initLiveChat(chat: {
    memid: string;
    meetingid: string;
    username: string;
    chatScope?: string;
    liveChatData?: string;
  }): void;
  /** Adds a message, as JSON. The host app passes on the user's own messages as well. */
  liveChatData(message: string): void;
  changeChatScope(scope: string): void;

  /** "/SignIn": replaces the roll call on the page. */
  initSignIn(task: GivenTask): void;

  /**
   * "/HistoryMeetSignInList": sets the running roll call. Call it again when members have signed in. Flags are "1" or
   * "0".
   */
  initSigninMemberList(rollCall: {
    signinid: string;
    isLive: string;
    signInDidEnd: string;
    confid: string;
  }): void;

  // "/InMeeting", the room: the user has pressed a button on one of the `RoomCards`.

  /** showWait: admit all. */
  agreeAllWaitingRoom(): void;
  /** showWait: open the waiting room. */
  gotoWaitingRoom(): void;
  /** showHand */
  gotoHand(): void;
  /** showChat */
  gotoChat(): void;
  /** showGroupStart: join the group, or stay. */
  joinGroup(joins: boolean): void;
  /** showGroupEnd */
  gotoMainMeeting(): void;
  /** showGroupMove */
  gotoMoveGroup(group: { name: string; uuid: string }): void;
  /** showGroupInvite: join the group. */
  hostJoinGroup(): void;
  /** showGroupInvite: ignore the request. */
  hostNeglectGroup(): void;
  /** showGroupBroadCast */
  closeGroupBroadcast(): void;

  // While a whiteboard is open: the user has pressed a button of the host app's toolbar.

  /**
   * "pencil", "line", "arrow", "doubleArrow", "pointer", "dot", "text", "select", "eraser", "rectangle", "rectFiller",
   * "rectOpacity", "triangle", "trianglefFiller", "triangleOpacity", "circle", "circleFiller", "circleOpacity" or
   * "ellipse". "clear" deletes all drawings, "save" saves a picture.
   */
  toolStyleChange(tool: string): void;
  /** 1 to 5. */
  penWidthChange(width: number): void;
  /** "color_red", "color_yellow", "color_green", "color_blue", "color_white" or "color_black". */
  penColorChange(colour: string): void;
  /** "bg_color_white", "bg_color_black" or "bg_color_green". */
  bgColorChange(background: string): void;
  /** Whether other members may draw on the board. */
  canDrawChange(isAllowed: boolean): void;
  /** Ends the share, after a question to the user. A viewer stops watching it. */
  endShare(): void;
  /** The toolbar needs the overlay permission. The application asks the user, then calls "getOverlayPermission". */
  requestOverlayPermission(): void;
  /** The toolbar can't be shown. The application shows its own. */
  getPermissionFail(): void;
}

/**
 * The pages for the host app, which it opens with "openRoute" or "pushPadPage": their arguments and results. A menu
 * closes as soon as the user has chosen something. A list with a check mark stays open, and returns the marked choice
 * when the user leaves it. A page without a choice returns null. On the pages for recurring meetings, the arrow in the
 * title saves the choice, and "systemBack" discards it.
 */
export interface HostRoutes {
  /** Shows only the button 进入客户端, which leads to the home page, or to the sign-in page. */
  '/goToClient'(): void;
  /** Closes at once. Kept for host apps that open it before "pushPadPage". */
  '/MeetingPadTransition'(): void;

  /** The user's recorded meetings, with a player. */
  '/HistoryMeetRecordList'(): void;

  // These three pages return the selected pictures, also from the device. At first, all of `pictures` are selected.

  '/SelectPhotoAlbums'(photos?: { pictures?: Picture[] }): Picture[];
  '/SelectPhoto'(photos?: { pictures?: Picture[] }): Picture[];
  '/PicturePreview'(photos?: { pictures?: Picture[] }): Picture[];

  /** Chooses one of the user's templates for breakout groups. Returns null for "无". */
  '/SelectMeetingGroup'(chosen?: TemplateModel): TemplateModel;

  /**
   * Chooses between a video meeting (id "0") and a webinar ("1"). The choice holds for all meetings that the user
   * starts or schedules afterwards, also for "/CreatOrderMeeting", the page that schedules a meeting.
   */
  '/CreateMeetingSelect'(): { id: string; title: string };

  // For the host app's own meeting screen.

  /** The menu "more". Flags are "1" or "0". `role` is 1 for the host, 2 for a co-host, 3 for other members. */
  '/MeetingHomeMoreSet'(meeting?: {
    isLive?: string;
    role?: number;
    israisehand?: string;
    isCountDown?: string;
  }): MoreAction;
  /**
   * The menu "share". `shareState` is "0" if nobody shares, "1" if the user watches another member's share, "2" if the
   * user shares, and "3" if they have stopped watching.
   */
  '/MeetingShareAlert'(share: { shareState: string }): ShareAction;
  /** The menu "invite". */
  '/MeetinginviteAlert'(): InviteAction;
  /**
   * On a phone, the application calls "changeMeetingLayout" instead of returning a result, and "systemBack" closes the
   * page.
   */
  '/MeetingLayout'(layout?: HostLayout): HostLayout;
  /** Controls a running countdown. It shows the duration that the user last chose in the application. */
  '/MeetingCountDown'(countDown: HostCountDown): 'pauseCountDown' | 'continueCountDown' | 'finishCountDown';
  /** Chooses one person from the address book. */
  '/contactSelect'(how: { type: 'single' }): { name: string; phone: string };
  /** Invites a SIP or H.323 room system to the meeting in the application. Returns 1 if it has joined. */
  '/SipInvite'(): 1;
  /** Chooses whom viewers of a webinar may write to: 2 is everyone, 4 is nobody. */
  '/MeetChatSet'(webinar: { isLive: true; chatScope: number }): number;
  /** Chooses the watermark of a share: 0 is none, 1 one line, 2 several lines. */
  '/WaterMarkSet'(how?: { waterMarkMode: number }): number;
  /** Starts a test meeting with the customer service. */
  '/JoinCustomerServiceMeeting'(): void;
  /** The chat of a webinar. It calls "back" when the user leaves it. */
  '/LiveMeetChat'(): void;

  /** Creates a roll call, or changes the one with this id. Returns the id. */
  '/SignIn'(task?: string | GivenTask): string;
  /**
   * Chooses who takes part in a webinar's roll call: "全体参会人", "全体观众" or "全体参会人和观众". `isMeeting` opens it as a panel.
   */
  '/SelectMemberRangePage'(range?: { isMeeting?: boolean; memberSelected?: string }): string;
  /**
   * Who has signed in. For a past meeting, pass the service's records: `meetData` is the `detailModel` of
   * "/CreateMeetingSummary", and `signInData` the response to `GET /khm/v1/signresult?filter={"and":[{"mid":"..."}]}`,
   * with the id of the roll call. For a running one, pass nothing and call "initSigninMemberList".
   */
  '/HistoryMeetSignInList'(past?: { meetData: HistoryDetailModel; signInData: SignInMemberListModel }): void;

  /** Chooses between a survey ("") and an exam. */
  '/SelectSurveyType'(): '' | 'exam';
  /**
   * The list of surveys or exams. With `showType` "SurveyShowType.inMeeting", it calls "back" when the user leaves it.
   */
  '/SurveyList'(survey?: { showType?: string; type?: string; surveyId?: string; seqId?: string }): void;

  /**
   * Writes and publishes the minutes of a past meeting, or shows them as a picture to save. `detailModel` is the
   * meeting's record from the service: an element of `data` in the response to
   * `GET /mtc/v1/conflogs?filter={"and":[{"dataset":"row","details":"all","userid":"..."}]}`. The request needs the header
   * `Authorization: Bearer TOKEN`. Use the latest token from "set" of `cookies`, and the user's id from `setUserId`.
   * Only the creator of the meeting can publish minutes, and only if the record has a "seqid".
   */
  '/CreateMeetingSummary'(past: { detailModel: HistoryDetailModel; memberCount?: number }): void;
  '/MeetingSummaryPreview'(past: { detailModel: HistoryDetailModel; memberCount?: number }): void;

  /** Chooses the start of a meeting on a TV, at least half an hour from now. Example: "2024-03-05 09:07:03" */
  '/TvSelectCalendar'(start?: string): string;
  /**
   * Chooses how often a meeting takes place. `cycleType` is 0 for once, 1 daily, 2 on workdays, 3 weekly, 4 monthly,
   * and 5 for the custom rule in `cycleInfo`. `startTime` is the first start (default: now).
   */
  '/SelectCycleType'(recurrence?: { cycleType: number; cycleInfo?: CustomRule | null; startTime?: string }): {
    cycleType: number;
    cycleInfo: CustomRule | null;
  };
  '/CustomCycle'(recurrence?: { cycleInfo?: CustomRule | null; startTime?: string }): CustomRule;
  /** Chooses the end of a recurring meeting. */
  '/CycleEndTime'(end?: {
    defaultEndTime?: string;
    startTime?: string;
    cycleEnd?: CycleEndPair;
  }): CycleEndPair;
}

/** A roll call. `signinID` is empty for a new one, `isLive` is "1" for a webinar. */
export interface GivenTask {
  signinID: string;
  isLive: string;
  confid: string;
}

/** A member of a meeting in the host app's own screen: the meeting number, and the `memid` from "joinmeeting". */
type HostMember = { meetingid: string; memid: string };

/** The service's response to the request behind this method, unchanged. */
type Reply = unknown;

/**
 * `layoutType` is the number of tiles per page: "4", "6" or "9". With `polling` "1", pages change every `pollTime`
 * seconds.
 */
interface HostLayout {
  layoutType: string;
  polling: string;
  pollTime: string;
}

/**
 * `state` is "0" for running and "1" for paused; after the time is up, "2" and "3". `timeOutCount` are the seconds
 * since then.
 */
interface HostCountDown {
  state: string;
  timeOutCount?: string;
}

/** `url` is a `data:` URL, or an `https:` URL that the application's `Content-Security-Policy` allows (`img-src`). */
interface Picture {
  name: string;
  url: string;
}

/** Every `cycleInterval` days (`cycleCustomType` 1), weeks (2) or months (3 and 4). */
export interface CustomRule {
  cycleInterval: number;
  cycleCustomType: number;
  /**
   * For weeks, the weekdays (1 is Monday). For months of type 3, the days of the month. For type 4, which weekday of
   * the month: [3, 5] is the third Friday, and 6 stands for the last.
   */
  cycleCustomOption: number[];
}

/** The last day, in milliseconds since 1970, or the number of meetings. */
export type CycleEndPair = [kind: 0, end: number] | [kind: 1, count: number];

export interface DeviceInfo {
  manufacturer: string;
  model: string;
  /** Android's API level. */
  sdkInt: number;
  /** Identifies this installation, and doesn't change while it exists. */
  id: string;
}

export type Permission = 'storage' | 'contacts' | 'calendar';
/**
 * "permanentlyDenied": the system doesn't show the request to the user any more. The application then offers to open
 * the system's settings, but may show nothing after "denied".
 */
export type PermissionAnswer = 'granted' | 'denied' | 'permanentlyDenied';

export interface Contact {
  name: string;
  phones: string[];
}

/** Dates are local times: "2024-03-05 09:07:03". `confid` is the meeting number. */
export interface CalendarEvent {
  theme: string;
  confid: string;
  startDate: string;
  endDate: string;
}

/** The user's choice in the menu "more". */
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

/** The user's choice in the menu "invite". */
export type InviteAction = 'phoneInvite' | 'contactInvite' | 'copyInvite';

/** The user's choice in the menu "share". */
export type ShareAction = 'startShare' | 'stopShare' | 'quitShare' | 'goBackShare';
