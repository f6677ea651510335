import type { PushMessage } from '../../service/Store';
import { readToken } from '../../service/tokens';
import { isRetryable } from '../../src/api/failures';
import { SharePrivilege } from '../../src/api/records/meeting';
import { MemType, Role } from '../../src/api/records/member';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Stage } from '../../src/meeting/stage';
import { ExpectedMedia, type Media } from './ExpectedMedia';
import { ExpectedMessages } from './ExpectedMessages';
import { SimulatedDevice } from './SimulatedDevice';
import { SAMPLE_MEETING, type Simulation } from './Simulation';

const REACTION_TIME_MS = 2000;
/** How long a page loads. Meanwhile the service notices that the previous page is gone. */
const PAGE_LOAD_MS = 1000;
/** How long it may take to switch a device on. */
const SWITCH_TIME_MS = 2000;
/** How late a push message may arrive. */
const MAX_PUSH_DELAY_MS = 15_000;
/** The service removes a member whose connections have been lost for about this time. */
const MEMBER_TIMEOUT_MS = 110_000;
/** How long a client may take to notice that it was removed while its device slept. */
const SLEEP_RECOVERY_MS = 90_000;
/** A device that was unplugged may fail again soon, and then the client doesn't reopen it. */
const UNPLUGGED_MS = 30_000;

/** The notices that a device has been switched off against the user's will. */
const LOST_MEDIA: Record<string, Media> = {
  麦克风已关闭: 'mic',
  摄像头已关闭: 'camera',
  共享已中断: 'screen',
};

/** The notice for the user who has started a recording. All others have to accept the recording or leave. */
const RECORDING_STARTED = '本场会议已开启云录制';

const isMove = (event: string) => event.startsWith('require.join_') || event === 'require.kickout';

/** A simulated user with one device, and what the checks expect of their application. */
export class SimulatedUser {
  name = '';
  readonly device: SimulatedDevice;
  readonly expectedMedia = new ExpectedMedia();
  expectedMessages = new ExpectedMessages();
  #account: object = {};
  #session = '';
  /** During a phone call the system mutes the microphone, although its button shows it as on. */
  isOnThePhone = false;
  unpluggedAt = -60_000;
  /** When the user was last told that the meeting is recorded. */
  toldOfRecordingAt = -1;

  /** When the user last joined or left a room. */
  movedAt = 0;
  isJoining = false;
  /** Why the service has rejected the latest join. Empty if it hasn't, or gave no reason that lasts. */
  joinRejection = '';
  /** The response to a join got lost, so the service may list a member that the client doesn't know. */
  mayBeUnknownMember = false;
  /**
   * The service has moved the user to another room, or to the waiting room, in a variant that tells it only by one push
   * message. Until that arrives, the client can't know.
   */
  hasPendingMove = false;
  /** The payload of the latest message that has moved the user, as JSON. */
  #latestMove = '';
  #hasJoined = false;
  /** The user left, or the host removed them. Otherwise the end of their meeting is an error. */
  #isEndExpected = false;
  /** `require.kickout` names no member, so a late one also removes a user who has joined again. */
  #removedAt = -MAX_PUSH_DELAY_MS;
  /** When the user was last connected to the media room. */
  #lastConnectedAt = 0;

  constructor(
    readonly simulation: Simulation,
    /** The number of the sample user. */
    private readonly number: number,
    /** Distinguishes several devices of one user. */
    private readonly deviceName = '',
  ) {
    this.device = new SimulatedDevice(simulation, `machine ${number}${encodeURIComponent(deviceName)}`);
  }

  async signIn() {
    const response = await this.device.fetch(`http://localhost/dev/user?as=${this.number}`);
    const account = await response.json();
    this.#account = account;
    this.name = this.device.name = `${account.username}${this.deviceName}`;
    this.#session = readToken(account.token)!.session;
    this.#start();
  }

  #start() {
    const { log, service } = this.simulation;
    const { network, application } = this.device;
    network.push = service.pushTo(this.name);
    const { session, meetingManager, webSocketManager } = application;
    webSocketManager.events.on('messages', (messages) => {
      const hasLatestMove = messages.some(
        ({ event = '', payload }) => isMove(event) && JSON.stringify(payload) === this.#latestMove,
      );
      if (meetingManager.current.peek() && hasLatestMove) this.hasPendingMove = false;
    });
    this.device.start(this.#account);
    session.signal.addEventListener('abort', () => log.error(`${this.name} is signed out`));
    let latest: Meeting | undefined;
    meetingManager.latest.subscribe((meeting) => {
      if (!meeting || meeting === latest || this.device.application !== application) return;
      latest = meeting;
      this.#follow(meeting);
    });
  }

  /** Reads and answers what the application shows of a room. */
  #follow(meeting: Meeting) {
    const { application, time } = this.device;
    meeting.events.on('notice', ({ text }) => this.#readNotice(text), meeting.signal);
    this.#answerHostRequests(meeting);
    meeting.events.on(
      'WhiteboardChange',
      (drawing) => this.expectedMessages.receivedDrawings.push(drawing),
      meeting.signal,
    );
    const { connectionState } = meeting.roomClient.engine;
    connectionState.subscribe(() => {
      if (connectionState.peek() === 'reconnecting') this.#lastConnectedAt = time.lastConnectedAt;
    });
    meeting.stage.subscribe((stage) => {
      const isShown =
        this.device.application === application && application.meetingManager.latest.peek() === meeting;
      if (isShown) this.#stageChanged(stage, meeting);
    });
  }

  /** Reloads the page. With `isKilled`, the system has ended the application without an event. */
  reload(isKilled: boolean) {
    const { meeting, place } = this;
    const isWaiting = place?.member.mem_type === MemType.waiting;
    // or the service has moved the user, and the client doesn't know yet
    const isMoving =
      /connecting|leaving/.test(meeting?.stage.peek().name ?? '') ||
      place?.room.uuid !== meeting?.uuid ||
      isWaiting !== Boolean(meeting?.isInWaitingRoom);
    Object.assign(this.#account, this.device.application.storedSignIn());
    this.device.reload(isKilled);
    this.expectedMedia.wanted.clear();
    this.expectedMessages = new ExpectedMessages();
    this.mayBeUnknownMember ||= this.isJoining || isMoving;
    this.#hasJoined = this.#isEndExpected = false;
    this.movedAt = this.simulation.time.elapsed();
    // the user can't join while the page loads
    this.isJoining = true;
    void this.simulation.time.sleep(PAGE_LOAD_MS).then(() => {
      this.isJoining = false;
      this.#start();
    });
  }

  /** The room or the waiting room that the application shows. */
  get meeting() {
    return this.device.application.meetingManager.latest.peek();
  }

  /** The user isn't in a meeting, in a waiting room, or about to join one of them. */
  get isOutside() {
    return (this.meeting?.stage.peek().name ?? 'over') === 'over';
  }

  get isInMeeting() {
    return this.meeting?.stage.peek().name === 'inMeeting';
  }

  get place() {
    return this.device.place;
  }

  /** The service has muted this member. The client may know it only from the SFU, which pauses the microphone. */
  get isMutedByHost() {
    const memid = this.place?.member.memid ?? '';
    return this.simulation.service.server.store.presence.get(memid)?.muted === true;
  }

  /** Whether the host has muted this member, or all, since the user switched the microphone on. */
  get isMuted() {
    const { place } = this;
    if (!place || place.member.role === Role.host) return false;
    const { turnedOnAt, mutedAt, allMutedAt } = this.expectedMedia;
    // a member who is muted while their microphone is being switched on has it on afterwards
    const since = turnedOnAt.mic + SWITCH_TIME_MS;
    const areAllMuted = place.room.settings.is_mute_all === 1;
    return (this.isMutedByHost && mutedAt > since) || (areAllMuted && allMutedAt > since);
  }

  /** Joins the simulated meeting, or `another` one. */
  join(password: string, devicesOn: readonly Media[], another?: string) {
    const { log, time, instant } = this.simulation;
    const sentAt = time.elapsed();
    this.isJoining = true;
    const { application } = this.device;
    const { meetingManager, setJoinDevices } = application;
    // joining another meeting leaves this one
    if (meetingManager.current.peek()) this.#isEndExpected = true;
    const { hasPendingMove } = this;
    this.hasPendingMove = false;
    const [isMicOn, isCameraOn] = [devicesOn.includes('mic'), devicesOn.includes('camera')];
    const devices = { muteOnJoin: !isMicOn, videoOffOnJoin: !isCameraOn };
    const meeting = { confid: another ?? instant?.confid ?? SAMPLE_MEETING, password, username: this.name };
    const create = async () => {
      setJoinDevices(isMicOn, isCameraOn);
      const created = await meetingManager.createMeeting({
        ...meeting,
        theme: '临时会议',
        settings: instant?.settings,
      });
      return created?.ok && created.value.confid ? meetingManager.joinMeeting(meeting, devices) : created;
    };
    const isCreator = instant && this.number === 1 && !another;
    void (isCreator ? create() : meetingManager.joinMeeting(meeting, devices)).then((reply) => {
      if (this.device.application !== application) return;
      // if the other meeting can't be joined, the user stays in this one with the same devices on
      if (reply?.ok) this.expectedMedia.join(devicesOn, sentAt);
      // if there is no result, a later join has replaced this one
      this.isJoining = !reply;
      if (!reply?.ok) this.hasPendingMove ||= hasPendingMove;
      const isLost = reply?.ok === false && reply.error.result === '0000001';
      this.mayBeUnknownMember = !reply?.ok && (this.mayBeUnknownMember || isLost);
      this.joinRejection = reply?.ok === false && !isRetryable(reply.error) ? reply.error.msg : '';
      if (reply?.ok === false) log.write(`${this.name} can't join: ${reply.error.result} ${reply.error.msg}`);
    });
  }

  /** Whether the host has switched the camera off since the user switched it on. */
  get isCameraForbidden() {
    const { turnedOnAt, cameraEndedAt } = this.expectedMedia;
    return cameraEndedAt > turnedOnAt.camera + SWITCH_TIME_MS && this.place?.member.role !== Role.host;
  }

  leave() {
    this.#isEndExpected = true;
    this.meeting?.leaveMeeting('');
  }

  /** Called for each message that the service pushes to any user's `session`, also if it gets lost. */
  onPush(session: string, message: PushMessage) {
    const { event, uuid } = message;
    const { variants } = this.simulation.service.server;
    const now = this.simulation.time.elapsed();
    const isHost = this.place?.member.role === Role.host;
    // users who wait, or who get the message late, are muted as well
    if (uuid === this.place?.room.uuid)
      this.expectedMedia.settingsPushed(message, isHost, variants.has('allSettings'), now);
    if (session !== this.#session) return;
    this.expectedMessages.add(message, this);
    if (event === 'require.kickout') {
      this.#isEndExpected = true;
      this.#removedAt = now;
    }
    // after the application was killed, the user is at the home page, but remains a member for a while
    const isAtHome = !this.device.application.meetingManager.current.peek();
    if (isMove(event)) {
      this.#latestMove = JSON.stringify(message.payload);
      // with these variants, waiting users get no other information, so the client can't notice that the message was
      // lost
      const isUnlisted =
        variants.has('newMemid') ||
        variants.has('unlistedWaiting') ||
        (variants.has('lateWaiting') && event === 'require.join_waiting_room') ||
        (this.isJoining && variants.has('latestJoinOnly'));
      const isWaiting =
        this.place?.member.mem_type === MemType.waiting || this.meeting?.isInWaitingRoom === true;
      this.hasPendingMove = event === 'require.kickout' ? isUnlisted && isWaiting : isAtHome || isUnlisted;
    }
    this.expectedMedia.pushed(event, isHost, this.isJoining, now);
  }

  async startRecording() {
    const started = await this.meeting!.operations.cloudRecordStart();
    if (started.ok) this.toldOfRecordingAt = this.simulation.time.elapsed();
  }

  /** Accepts the notice that the meeting is recorded, if it is on screen. */
  acceptRecording() {
    const { recording } = this.meeting!;
    if (!recording.isNoticeOpen.peek()) return;
    if (recording.cloud.peek() === 'recording') this.toldOfRecordingAt = this.simulation.time.elapsed();
    recording.closeNotice();
  }

  #answerHostRequests({ events, own, signal }: Meeting) {
    events.on(
      'HostRequest',
      async (what) => {
        if (what === 'meetingTime') return;
        await this.device.time.sleep(REACTION_TIME_MS);
        if (signal.aborted) return;
        this.expectedMedia.turnOn(what, this.simulation.time.elapsed());
        const { ok } = await (what === 'mic' ? own.controlMyMic(true, true) : own.controlMyVideo(true, true));
        if (!ok) this.expectedMedia.wanted.delete(what);
      },
      signal,
    );
  }

  #readNotice(text: string) {
    const { log, time, service } = this.simulation;
    log.write(`${this.name} reads ${text}`);
    if (text === RECORDING_STARTED) this.toldOfRecordingAt = time.elapsed();
    const lost = LOST_MEDIA[text.split('，')[0]!];
    if (!lost) return;
    this.expectedMedia.wanted.delete(lost);
    const isUnplugged = time.elapsed() - this.unpluggedAt < UNPLUGGED_MS;
    // several faults may have made the SFU reject all attempts of the client
    const rejections = service.server.sfu.failures.filter(({ method }) => method === 'produce');
    if (this.#mayUse(lost) && !isUnplugged && rejections.length < 2) log.error(`${this.name} reads ${text}`);
  }

  /** After an outage, the client doesn't switch on again what the host has forbidden meanwhile. */
  #mayUse(what: Media) {
    const { place } = this;
    if (!place) return false;
    const { is_allow_unmute_self, is_allow_open_video_self, share_priviledge_type } = place.room.settings;
    const { role } = place.member;
    if (what === 'screen') return share_priviledge_type !== SharePrivilege.onlyHost || role === Role.host;
    return role !== Role.attendee || (what === 'mic' ? is_allow_unmute_self : is_allow_open_video_self) === 1;
  }

  #stageChanged(stage: Stage, meeting: Meeting) {
    const { log, time } = this.simulation;
    const { wanted } = this.expectedMedia;
    const message = 'message' in stage ? stage.message : '';
    const target = 'goal' in stage ? stage.goal.to : '';
    this.movedAt = time.elapsed();
    log.write(`${this.name} SEES ${stage.name} ${target}${message} (${this.device.location})`);
    // the devices are off after a move to another room
    if (stage.name === 'connecting' && target !== 'meeting') wanted.clear();
    if (stage.name === 'inMeeting') {
      this.expectedMedia.isMuteAll = this.place?.room.settings.is_mute_all;
      this.device.application.showMeeting(meeting);
      const { is_audio_off, is_video_off } = meeting.joinReply.join_param ?? {};
      if (is_audio_off) wanted.delete('mic');
      if (is_video_off) wanted.delete('camera');
    }
    if (stage.name === 'inMeeting' || stage.name === 'waitingRoom') {
      this.#hasJoined = true;
      if (this.place && !this.isJoining) this.#isEndExpected = false;
    }
    if (stage.name !== 'over') return;
    if (this.#hasJoined && !this.#isEndExplained(meeting, message))
      log.error(`${this.name} is out: ${message}`);
    this.#hasJoined = this.#isEndExpected = false;
  }

  /** Whether the user knows why they are no longer in the meeting. */
  #isEndExplained({ groups }: Meeting, message: string) {
    const { time, service } = this.simulation;
    const now = time.elapsed();
    const main = service.server.store.meetings.get(groups.mainUuid ?? '');
    const wasAway =
      now - this.#lastConnectedAt >= MEMBER_TIMEOUT_MS ||
      this.device.time.recentSleepMs(SLEEP_RECOVERY_MS) >= MEMBER_TIMEOUT_MS;
    return (
      this.#isEndExpected ||
      this.hasPendingMove ||
      message === '离开会议' ||
      now - this.#removedAt < MAX_PUSH_DELAY_MS ||
      !main ||
      // the service has removed the member after an outage, and they can't join a locked meeting again
      (!this.place && (main.settings.is_lock === 1 || wasAway))
    );
  }
}
