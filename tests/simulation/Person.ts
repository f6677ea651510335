import { findPlace } from '../../service/rooms';
import type { PushMessage } from '../../service/Store';
import { readToken } from '../../service/tokens';
import { SharePrivilege } from '../../src/api/records/meeting';
import { MemType, Role } from '../../src/api/records/member';
import type { Meeting } from '../../src/meeting/Meeting';
import type { Stage } from '../../src/meeting/stage';
import { Browser } from './Browser';
import type { load } from './bundle';
import { ExpectedMessages } from './ExpectedMessages';
import type { FaultyService } from './FaultyService';
import { Network } from './Network';
import { SeededRandom } from './SeededRandom';
import type { DeviceTime, SimulatedTime } from './SimulatedTime';
import type { SimulationLog } from './SimulationLog';

/** What can be on or off, and who else gets it. */
export const media = ['mic', 'camera', 'screen'] as const;
export type Media = (typeof media)[number];

const REACTION = 2000;
/** How long a page loads. Meanwhile the service notices that the previous page is gone. */
const PAGE_LOAD_MS = 1000;
const LATEST_WORD = 15_000;
/** Nobody needs more in a minute, whatever happens: half of that is rare. */
const MOST_REQUESTS = 200;
/** Whom the service has not heard for so long is out. */
const ABSENCE = 110_000;

const LOST: Record<string, Media> = {
  麦克风已关闭: 'mic',
  摄像头已关闭: 'camera',
  共享已中断: 'screen',
};

/** What whoever has begun a recording reads in place of a notice. */
const RECORDED = '本场会议已开启云录制';

/** A meeting of the sample data. */
export const ALWAYS_OPEN = '10000001';

const isMove = (event = '') => /^require\.join_/.test(event);

/** What a person has in common with all others. */
export interface Simulation {
  seed: number;
  time: SimulatedTime;
  log: SimulationLog;
  service: FaultyService;
  open: ReturnType<typeof load>;
  /** The simulated meeting, if its host creates it. Otherwise it is the one of the sample data. */
  instant?: { confid: string; settings: object };
}

/** Somebody with a device, and the application on it. */
export class Person {
  name = '';
  network: Network;
  browser: Browser;
  application;
  time: DeviceTime;
  readonly #machine: string;
  #user: object = {};
  #starts = 0;
  expectedMessages = new ExpectedMessages();
  /** During a phone call the system mutes the microphone, although its button shows it as on. */
  isOnThePhone = false;
  /** The client doesn't reopen a device that fails again within a short time. */
  unpluggedAt = -60_000;
  /** When the user last joined or left a room. */
  movedAt = 0;
  #session = '';
  /** When the latest requests were sent. */
  #askedAt: number[] = [];
  isJoining = false;
  /** The service may have let them in, and they can't know. */
  isUnanswered = false;
  /** Why nobody has to wonder that they are out: they left, or the service has told them. */
  #isSentOut = false;
  /** The word of it names nobody, and may come so late that it throws out who has come in again. */
  #removedAt = -LATEST_WORD;
  #hasArrived = false;
  /** What they have left on. */
  readonly wantedMedia = new Set<Media>();
  /** When the host has last muted them, or ended their camera. */
  mutedAt = -1;
  mutedWithAllAt = -1;
  cameraEndedAt = -1;
  /** As the service has told it last. */
  #areAllMuted?: number;
  /** When they last wanted to be heard and seen. */
  readonly turnedOnAt = { mic: 0, camera: 0 };
  /** When they last saw that the meeting is recorded. */
  toldOfRecordingAt = -1;
  /**
   * The service has let them in, or sent them to its door, and they haven't heard. Where those who wait are told nothing
   * else, nobody can find out.
   */
  hasMissedMove = false;
  /** When they were last seen to have their media. */
  #hadMediaAt = 0;

  constructor(
    readonly simulation: Simulation,
    /** Which of the sample users, and on which of their devices. */
    private readonly user: number,
    device = '',
  ) {
    this.#machine = `machine ${user}${encodeURIComponent(device)}`;
    const started = this.#open();
    this.network = started.network;
    this.browser = started.browser;
    this.time = started.network.device;
    this.application = started.application;
  }

  #open() {
    const { seed, time, service, open } = this.simulation;
    const network = new Network(time, new SeededRandom(seed, this.#machine, this.#starts++ || ''));
    const browser = new Browser(network, service.relay, service.httpServer);
    const application = open(browser.globals((...request) => this.#fetchOver(network, ...request)));
    return { network, browser, application };
  }

  #fetch = (url: string, init?: RequestInit) => this.#fetchOver(this.network, url, init);

  async #fetchOver(network: Network, url: string, init?: RequestInit) {
    this.#watchHaste();
    const asking = this.simulation.service.fetchOf(this.name || this.#machine, network)(url, init);
    await asking.catch(() => {});
    await new Promise<void>(network.device.take);
    return asking;
  }

  /** Reloads the page. With `isKilled`, the system has ended the application without an event. */
  reopen(isKilled: boolean) {
    const { meeting, place } = this;
    const isWaiting = place?.member.mem_type === MemType.waiting;
    // or the service has moved the user, and the client doesn't know yet
    const isOnTheWay =
      /connecting|leaving/.test(meeting?.stage.peek().name ?? '') ||
      place?.room.uuid !== meeting?.uuid ||
      isWaiting !== Boolean(meeting?.isInWaitingRoom);
    this.browser.closePage(isKilled);
    Object.assign(this.#user, this.application.signInNow());
    const { network, browser, application } = this.#open();
    Object.assign(this, { network, browser, application, time: network.device });
    this.wantedMedia.clear();
    this.expectedMessages = new ExpectedMessages();
    this.isUnanswered ||= this.isJoining || isOnTheWay;
    this.#hasArrived = this.#isSentOut = false;
    this.movedAt = this.simulation.time.elapsed();
    // the user can't join while the page loads
    this.isJoining = true;
    void this.simulation.time.sleep(PAGE_LOAD_MS).then(() => {
      this.isJoining = false;
      this.#start();
    });
  }

  /** An application that goes round in a circle asks without end. */
  #watchHaste() {
    const { time, log } = this.simulation;
    if (this.#askedAt.push(time.elapsed()) <= MOST_REQUESTS) return;
    if (time.elapsed() - this.#askedAt.shift()! > 60_000) return;
    this.#askedAt = [];
    log.error(`${this.name} asks the service ${MOST_REQUESTS} times a minute`);
  }

  /** Signs in. */
  async signIn(device = '') {
    const reply = await this.#fetch(`http://localhost/dev/user?as=${this.user}`);
    const user = await reply.json();
    this.#user = user;
    this.name = `${user.username}${device}`;
    this.#session = readToken(user.token)!.session;
    this.#start();
  }

  #start() {
    const { log, service } = this.simulation;
    this.network.push = service.pushTo(this.name);
    const { application } = this;
    const { start, session, meetingManager, webSocketManager } = application;
    const isHere = () => this.application === application;
    webSocketManager.events.on('messages', (messages) => {
      if (meetingManager.current.peek() && messages.some(({ event }) => isMove(event)))
        this.hasMissedMove = false;
    });
    start(this.#user, this.#machine, this.time, (_, module, text) =>
      log.write(`      ${this.name} · ${module}: ${text}`),
    );
    session.signal.addEventListener('abort', () => log.error(`${this.name} is signed out`));
    let shown: Meeting | undefined;
    meetingManager.latest.subscribe((meeting) => {
      if (!meeting || meeting === shown || !isHere()) return;
      shown = meeting;
      meeting.events.on('notice', ({ text }) => this.#read(text), meeting.signal);
      this.#answer(meeting);
      meeting.events.on(
        'WhiteboardChange',
        (line) => this.expectedMessages.receivedDrawings.push(line),
        meeting.signal,
      );
      const { connectionState } = meeting.roomClient.engine;
      connectionState.subscribe(() => {
        if (connectionState.peek() === 'reconnecting') this.#hadMediaAt = this.time.thereUntil;
      });
      meeting.stage.subscribe(
        (stage) => isHere() && meetingManager.latest.peek() === meeting && this.#isAt(stage, meeting),
      );
    });
  }

  get meeting() {
    return this.application.meetingManager.latest.peek();
  }

  /** In the room, or at its door. */
  get isInside() {
    return this.meeting?.stage.peek().name === 'inMeeting';
  }

  /** Where the service has this person, on this device. */
  get place() {
    const { store } = this.simulation.service.server;
    const memid = [...store.presence].find(([, { machine }]) => machine === this.#machine)?.[0];
    return memid === undefined ? undefined : findPlace(store, memid);
  }

  /** They may have heard of it only from the SFU, which keeps them silent. */
  get isMutedByHost() {
    const memid = this.place?.member.memid ?? '';
    return this.simulation.service.server.store.presence.get(memid)?.muted === true;
  }

  get location() {
    const { place } = this;
    if (!place) return 'nowhere';
    const isWaiting = place.member.mem_type === MemType.waiting;
    return `${isWaiting ? 'at the door of' : 'in'} ${place.room.theme} ${place.room.uuid.slice(0, 4)}`;
  }

  /** Joins the simulated meeting, or `another` one. */
  join(password: string, wishes: readonly Media[], another?: string) {
    const { log, time, instant } = this.simulation;
    this.wantedMedia.clear();
    for (const wish of wishes) this.wantedMedia.add(wish);
    Object.assign(this.turnedOnAt, { mic: time.elapsed(), camera: time.elapsed() });
    this.isJoining = true;
    // joining another meeting leaves this one
    if (this.application.meetingManager.current.peek()) this.#isSentOut = true;
    const { hasMissedMove } = this;
    this.hasMissedMove = false;
    const devices = {
      muteOnJoin: !this.wantedMedia.has('mic'),
      videoOffOnJoin: !this.wantedMedia.has('camera'),
    };
    const who = { confid: another ?? instant?.confid ?? ALWAYS_OPEN, password, username: this.name };
    const { application } = this;
    const { meetingManager, setJoinDevices } = application;
    const begin = async () => {
      setJoinDevices(this.wantedMedia.has('mic'), this.wantedMedia.has('camera'));
      const begun = await meetingManager.createMeeting({
        ...who,
        theme: '临时会议',
        settings: instant?.settings,
      });
      return begun?.ok && begun.value.confid ? meetingManager.joinMeeting(who, devices) : begun;
    };
    const isTheirs = instant && this.user === 1 && !another;
    void (isTheirs ? begin() : meetingManager.joinMeeting(who, devices)).then((reply) => {
      if (this.application !== application) return;
      // the user stays in this meeting if the other one can't be joined
      if (!reply?.ok && this.isInside) this.wantedMedia.clear();
      this.isJoining = false;
      if (!reply?.ok) this.hasMissedMove ||= hasMissedMove;
      this.isUnanswered = !reply?.ok && (this.isUnanswered || reply?.error.result === '0000001');
      if (reply && !reply.ok) log.write(`${this.name} can't join: ${reply.error.result} ${reply.error.msg}`);
    });
  }

  leave() {
    this.#isSentOut = true;
    this.meeting?.leaveMeeting('');
  }

  /** What the service tells somebody, whether or not they hear it. */
  onPush(session: string, message: PushMessage) {
    const { event, payload, uuid } = message;
    const { variants } = this.simulation.service.server;
    const { settings } = payload as { settings?: { is_mute_all?: number } };
    const isHost = this.place?.member.role === Role.host;
    // also for those at the door, and whoever hears late that all are muted is so until that ends
    const isTold = settings?.is_mute_all !== undefined && uuid === this.place?.room.uuid;
    const isOfAll = isTold && !(variants.has('wholeSettings') && settings.is_mute_all === this.#areAllMuted);
    if (isTold) this.#areAllMuted = settings.is_mute_all;
    if (isOfAll && !isHost) this.mutedWithAllAt = this.simulation.time.elapsed();
    if (session !== this.#session) return;
    this.expectedMessages.add(message, this);
    if (event === 'require.kickout') {
      this.#isSentOut = true;
      this.#removedAt = this.simulation.time.elapsed();
    }
    // after the application was killed, the user is at the home page, but remains a member for a while
    const isAtHome = !this.application.meetingManager.current.peek();
    if (isMove(event))
      this.hasMissedMove = isAtHome || variants.has('newMemid') || variants.has('unlistedWaiting');
    if (event === 'require.off_video') {
      this.cameraEndedAt = this.simulation.time.elapsed();
      this.wantedMedia.delete('camera');
    }
    // nobody mutes the host: whether whoever becomes one is muted depends on what they have heard before
    if (isHost && Math.max(this.mutedAt, this.mutedWithAllAt) >= 0) {
      this.wantedMedia.delete('mic');
      this.mutedAt = this.mutedWithAllAt = -1;
    }
    if (event === 'require.mute' && !isHost && !this.isJoining) this.mutedAt = this.simulation.time.elapsed();
  }

  /** Reads that the meeting is recorded, if that is on screen, and agrees. */
  readNotice() {
    const { recording } = this.meeting!;
    if (!recording.isNoticeOpen.peek()) return;
    if (recording.cloud.peek() === 'recording') this.toldOfRecordingAt = this.simulation.time.elapsed();
    recording.closeNotice();
  }

  /** Does what the host asks for. */
  #answer({ events, own, signal }: Meeting) {
    const { time } = this;
    events.on(
      'HostRequest',
      async (what) => {
        if (what === 'meetingTime') return;
        await time.sleep(REACTION);
        if (signal.aborted) return;
        this.wantedMedia.add(what);
        this.turnedOnAt[what] = this.simulation.time.elapsed();
        const { ok } = await (what === 'mic' ? own.controlMyMic(true, true) : own.controlMyVideo(true, true));
        if (!ok) this.wantedMedia.delete(what);
      },
      signal,
    );
  }

  #read(text: string) {
    const { log } = this.simulation;
    log.write(`${this.name} reads ${text}`);
    if (text === RECORDED) this.toldOfRecordingAt = this.simulation.time.elapsed();
    const lost = LOST[text.split('，')[0]!];
    if (!lost) return;
    this.wantedMedia.delete(lost);
    const isBroken = this.simulation.time.elapsed() - this.unpluggedAt < 30_000;
    if (this.#mayHave(lost) && !isBroken) log.error(`${this.name} reads ${text}`);
  }

  /** What the host has forbidden since does not come back after an outage. */
  #mayHave(what: Media) {
    const { place } = this;
    if (!place) return false;
    const { is_allow_unmute_self, is_allow_open_video_self, share_priviledge_type } = place.room.settings;
    const { role } = place.member;
    if (what === 'screen') return share_priviledge_type !== SharePrivilege.onlyHost || role === Role.host;
    return role !== Role.attendee || (what === 'mic' ? is_allow_unmute_self : is_allow_open_video_self) === 1;
  }

  #isAt(stage: Stage, meeting: Meeting) {
    const { log } = this.simulation;
    const { to = '', message = '' } = stage as { to?: string; message?: string };
    this.movedAt = this.simulation.time.elapsed();
    log.write(`${this.name} SEES ${stage.name} ${to}${message} (${this.location})`);
    if (stage.name === 'connecting' && to !== 'meeting') this.wantedMedia.clear();
    if (stage.name === 'inMeeting') {
      this.application.show(meeting);
      const { is_audio_off, is_video_off } = meeting.joinReply.join_param ?? {};
      if (is_audio_off) this.wantedMedia.delete('mic');
      if (is_video_off) this.wantedMedia.delete('camera');
    }
    if (stage.name === 'inMeeting' || stage.name === 'waitingRoom') {
      this.#hasArrived = true;
      if (this.place && !this.isJoining) this.#isSentOut = false;
    }
    if (stage.name !== 'over') return;
    const isGivenUp = !this.place && this.simulation.time.elapsed() - this.#hadMediaAt >= ABSENCE;
    const main = this.simulation.service.server.store.meetings.get(meeting.groups.mainUuid ?? '');
    // whom the service has forgotten can't come back through a locked door
    const isClosed = !main || (!this.place && main.settings.is_lock === 1);
    const hasTurnedBack = message === '离开会议';
    const isRemoved = this.simulation.time.elapsed() - this.#removedAt < LATEST_WORD;
    if (
      !this.hasMissedMove &&
      !isRemoved &&
      this.#hasArrived &&
      !this.#isSentOut &&
      !isGivenUp &&
      !isClosed &&
      !hasTurnedBack
    )
      log.error(`${this.name} is out: ${message}`);
    this.#hasArrived = this.#isSentOut = false;
  }
}
