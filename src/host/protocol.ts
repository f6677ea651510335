import type { SignInData } from '../api/records/rollCall';
import type { DeviceClass } from '../core/screen';

/**
 * What the application calls of its host, by channel and method. A method takes one value or none; where it can't do
 * what it is asked for it refuses, and so it does with a method that it doesn't know.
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

    /** Runs a meeting in the host's own screen: `JoinMeetingNativeModel` as JSON. */
    joinmeeting(record: string): void;
    /** The service no longer knows the meeting that the host runs. */
    leaveErrorMeeting(nothing: ''): void;
    changeMeetingLayout(layout: { layoutType: string; polling: string; pollTime: string }): void;
    /** The roll call of that meeting, and how ending it went. */
    updateSignin(task: { [Key in keyof SignInData]?: SignInData[Key] | null }): void;
    signInStopSuccessful(): void;
    signInStopFailure(reason: string): void;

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

  /** Contents are Base64. */
  files: {
    /** The application's own directory on the external storage. */
    getExternalStorageDirectory(): string;
    /** Writes a file and the folders that its path lacks, over an earlier one. */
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

  /** Where the sound goes: "speaker", "earpiece", or a name with "bluetooth", "headset" or "headphones" in it. */
  audioRoute: {
    selectedAudioOutput(): string;
    enableSpeakerphone(speaker: { enable: boolean }): void;
    selectAudioOutput(output: { deviceId: string }): void;
  };

  /** Keeps a meeting running behind other applications, with a notification. */
  backgroundExecution: {
    initialize(notification: { [setting: string]: string | number | boolean }): boolean;
    enableBackgroundExecution(): boolean;
    disableBackgroundExecution(): boolean;
  };

  /** While it is blocked the device takes no pictures of the screen. */
  captureBlocking: {
    set(state: { blocked: boolean }): void;
  };

  resourceUsage: {
    /** The application's share of the processor in percent, and memory in kilobytes. */
    getResourceUsage(): { cpuInUseByApp: number; memoryInUseByApp: number; allMemory: number };
  };

  captcha: {
    init(options: object): void;
    /** Answers what the service needs, or null when the challenge wasn't passed. */
    show(): { validate: string } | null | undefined;
  };

  fileLog: {
    logThis(line: { tag: string; subTag: string; logMessage: string; level: string }): void;
  };

  crashReports: {
    initBugly(service: { appId: string; channel: null }): string;
    setUserId(user: { userId: string }): void;
    putUserData(data: { key: string; value: string }): void;
    postCatchedException(crash: { crash_message: string; crash_detail: string }): void;
  };
}

/** What the host tells without being asked. */
export interface HostEvents {
  /** On "application": the link that the application was opened with, also while it runs. */
  link: string;
}

/** The room's notices: the host shows them while a whiteboard covers the room. */
interface RoomCards {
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
