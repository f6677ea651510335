import { computed, signal } from '@preact/signals';
import * as api from '../api/meeting';
import type { Outcome } from '../api/operation';
import {
  type CreateMeetModel,
  type CreateMeetSucModel,
  JoinType,
  type MeetGroupInfo,
  type Settings,
} from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { Attempts } from '../core/abortSignals';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { deleteBeJoinMeeting } from '../core/localLists';
import { logger } from '../core/log';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { Chat } from './Chat';
import { connect } from './connect';
import { Groups } from './Groups';
import { Invitations } from './Invitations';
import type { JoinError } from './joinErrors';
import type { MeetingSession, RoomState } from './MeetingSession';
import { Members } from './Members';
import type { MeetingEvents } from './meetingEvents';
import { locateUser, syncMembership } from './membership';
import { OwnDevices } from './OwnDevices';
import { operationsOf } from './operations';
import { applyEvent } from './push/events';
import { Inbox } from './push/Inbox';
import { pollMissed } from './push/pollMissed';
import { sendPresence, webSocketManager } from './push/WebSocketManager';
import { Quality } from './Quality';
import { Recording } from './Recording';
import { reload, reloadTwice } from './reload';
import { REQUEST_TIMEOUT_MS, randomDelay, withTimeout } from './retry';
import { Share } from './Share';
import type { Goal, Over, Stage } from './stage';
import { WaitingRoom } from './WaitingRoom';

const log = logger('Meeting');

const QUALITY_UPLOAD_INTERVAL_MS = 60_000;

export interface MediaOptions {
  muteOnJoin: boolean;
  videoOffOnJoin: boolean;
}

/** How the user joins a room, and what they are told. */
export interface JoinOptions extends MediaOptions {
  /** What the connecting page shows. */
  goal: Goal;
  /** Shown once the user is in the room. */
  readyNotice?: string;
  /**
   * Why the user is in this room and not in the requested one. Shown instead of `readyNotice`, also in the waiting
   * room. Empty if the reason is unknown.
   */
  notice?: string;
}

/**
 * The room that the user is in: the main meeting, a breakout group or the waiting room. Each join creates a new object,
 * so that a response for an earlier room can't change the current one. `meetingSession` has the state that all rooms
 * share.
 */
export class Meeting {
  readonly uuid: string;
  readonly events = new Events<MeetingEvents>();
  readonly #abortController = new AbortController();
  /** Aborted when the user leaves, or when another room has replaced this one. */
  readonly signal = this.#abortController.signal;

  readonly #stage;
  readonly stage;
  /** The state of this room that is kept while the user is in another one. */
  readonly roomState: RoomState;
  /** The service's record of this room. */
  readonly meetingInfo = computed(() => this.roomState.details.value);
  readonly settings = computed(() => this.meetingInfo.value.settings ?? {});

  readonly members: Members;
  readonly groups = new Groups(this);
  readonly waitingRoom = new WaitingRoom();
  readonly chat = new Chat(this);
  readonly own = new OwnDevices(this);
  readonly share = new Share(this);
  readonly recording = new Recording(this);
  readonly invitations = new Invitations(this);
  readonly quality = new Quality(this);
  /** When the service let the user join the room, by a clock that goes on while the device sleeps. */
  readonly joinedAt = clock.now();
  /** Requests to the service about the meeting and its members. */
  readonly operations = operationsOf(this);

  readonly inbox = new Inbox(
    {
      isOwnMeeting: (uuid) => uuid === this.uuid,
      apply: (message, sequence) => applyEvent(this, message, sequence),
      fetchMissing: (sequence, seq) => {
        const lost = api.httpGetMeetingLoseMessage({
          isMember: sequence === 'mem_seq',
          seq,
          uuid: this.uuid,
        });
        return withTimeout(REQUEST_TIMEOUT_MS, this.signal, lost);
      },
      reload: (sequence) => void (sequence === 'seq' ? reloadTwice(this) : reload(this, sequence)),
    },
    this.signal,
  );

  /** A new load of the same data stops the retries of the previous one. */
  readonly loads = { seq: new Attempts(this.signal), mem_seq: new Attempts(this.signal) };

  constructor(
    readonly joinReply: CreateMeetSucModel,
    readonly joinOptions: JoinOptions,
    readonly meetingSession: MeetingSession,
    readonly roomClient: RoomClientRepository,
  ) {
    const { conf = {}, mem = {} } = joinReply;
    this.#stage = signal<Stage>({ name: 'connecting', goal: joinOptions.goal });
    this.stage = computed(() => this.#stage.value);
    this.uuid = conf.uuid ?? '';
    this.roomState = meetingSession.roomState(this.uuid);
    meetingSession.ownMemids.add(mem.memid);
    this.members = new Members(mem);
    this.inbox.lastApplied.seq = this.roomState.lastSeq;
    this.setInfo({ ...this.meetingInfo.value, ...conf });
    const { devices } = roomClient.engine;
    if (meetingSession.camera) devices.keepCamera(meetingSession.camera);
    meetingSession.camera = devices;
  }

  get selfMember() {
    return this.members.selfMember;
  }

  /** The user is in the waiting room. */
  get isInWaitingRoom() {
    return this.joinReply.join_param?.join_type === JoinType.waitingRoom;
  }

  /** The ids of the room and the user, which most requests contain. */
  get actor() {
    return { uuid: this.uuid, operator: this.selfMember.memid };
  }

  /** The user is joining this room. */
  get isConnecting() {
    return this.#stage.value.name === 'connecting';
  }

  /** The user is moving to another room, or has left. */
  get isLeaving() {
    return this.signal.aborted || this.#stage.value.name === 'leaving';
  }

  /**
   * Connects to the media room, or starts waiting. Returns why that failed, or `undefined` if the user is in the room
   * or `abortSignal` was aborted.
   */
  async start(abortSignal: AbortSignal): Promise<JoinError | undefined> {
    webSocketManager.events.on('messages', (messages) => this.meetingSession.receive(messages), this.signal);
    webSocketManager.events.on('connected', () => void this.#resume(), this.signal);
    void pollMissed(this);
    if (!this.isInWaitingRoom) {
      sendPresence(this.joinReply, 'join');
      return connect(this, abortSignal);
    }
    this.#arrive('waitingRoom');
    void this.#reportWaiting();
    return undefined;
  }

  /**
   * Tells the service that the user is in the waiting room, unless it lists them elsewhere. The push message that moved
   * the user here may be out of date. Example: this device slept while the host moved the user back. Then the service
   * might take "join" for the waiting room as leaving the meeting.
   */
  async #reportWaiting() {
    const place = await locateUser(this);
    const isElsewhere = place === 'inside' && (await syncMembership(this)) === 'gone';
    if (isElsewhere || this.isLeaving) return;
    sendPresence(this.joinReply, 'join');
    // a service may list waiting members only after this notice
    if (place !== 'waiting') await syncMembership(this);
  }

  /** The media room is connected, and the members are loaded. */
  connected() {
    this.#arrive('inMeeting');
    deleteBeJoinMeeting(this.uuid);
    this.share.reportMissedEnd();
    this.share.followListing(this.signal);
    clock.every(QUALITY_UPLOAD_INTERVAL_MS, () => void this.quality.upload(), this.signal);
  }

  #arrive(name: 'waitingRoom' | 'inMeeting') {
    this.#stage.value = { name };
    const { notice, readyNotice } = this.joinOptions;
    if (name === 'inMeeting') this.groups.removeHostInvitation(this.uuid);
    const shownNotice = notice ?? (name === 'inMeeting' ? readyNotice : undefined);
    if (shownNotice !== undefined) this.tell(shownNotice);
  }

  /** Loads what was pushed while the push channel was disconnected. */
  async #resume() {
    if (!(await randomDelay(this))) return;
    if (this.isInWaitingRoom) return this.#reportWaiting();
    if (!this.isConnecting) await reload(this);
    if (!this.isLeaving) sendPresence(this.joinReply, 'join');
  }

  /** A copy of the join reply, with which the same member joins the room or its waiting room without a new request. */
  joinReplyFor(join_type: JoinType): CreateMeetSucModel {
    const { username } = this.selfMember;
    const mem_type = join_type === JoinType.waitingRoom ? MemType.waiting : MemType.meeting;
    return {
      ...this.joinReply,
      mem: { ...this.joinReply.mem, username, mem_type },
      join_param: { ...this.joinReply.join_param, join_type },
    };
  }

  /** Shows a notice. `text` is empty if the service has rejected a request without a message. */
  tell(text: string, icon?: 'complete' | 'fail') {
    this.events.emit('notice', { text: text || '操作失败', icon });
  }

  /** Applies a record that was loaded from the service. */
  setInfo(info: CreateMeetModel) {
    this.roomState.details.value = info;
    this.applyMuteAll();
  }

  /**
   * Applies "mute all" only once, so that members who were allowed to speak later stay unmuted. The host is exempt. As
   * long as the client isn't sure that its user is the host, it applies "mute all" again later.
   */
  applyMuteAll(isSure = false) {
    // it is applied when the user is admitted, unless the host has ended it by then
    if (this.isInWaitingRoom) return;
    const isOn = this.settings.value.is_mute_all === 1;
    const isApplied = this.roomState.isMuteAllApplied;
    if (isOn && !isApplied) this.own.onHostRequireMute();
    this.roomState.isMuteAllApplied = isOn && (isApplied || isSure || !this.selfMember.isHost);
  }

  changeInfo(change: CreateMeetModel) {
    this.roomState.details.value = { ...this.meetingInfo.value, ...change };
  }

  /** Applies the settings that can change during a meeting. The first three are fixed when it starts. */
  changeSettings({
    is_allow_kickout_rejoin,
    is_allow_whiteboard_change,
    is_allow_group_meeting,
    ...changed
  }: Settings) {
    const before = this.settings.value;
    this.changeInfo({ settings: { ...before, ...changed } });
    // the service may push all settings when one has changed, which doesn't mute everyone again
    const { is_mute_all, is_allow_unmute_self, ...others } = changed;
    const haveOthersChanged = Object.entries(others).some(
      ([key, value]) => before[key as keyof Settings] !== value,
    );
    if (is_mute_all === undefined || (is_mute_all === before.is_mute_all && haveOthersChanged)) return;
    this.roomState.isMuteAllApplied = false;
    this.applyMuteAll();
    if (this.selfMember.isHost) void this.#recheckMuteAll();
  }

  /** Mutes a user who is no longer the host, but has missed the push message about that. */
  async #recheckMuteAll() {
    await this.inbox.fetchMissed();
    await this.inbox.run('mem_seq', async () => this.applyMuteAll(true));
  }

  /** The meeting ends soon because its time is up. */
  warnOfTimeout() {
    this.meetingSession.timeoutWarning ??= 'given';
    this.events.emit('HostRequest', 'meetingTime');
  }

  /** The user has read the warning, so they need no explanation when the meeting ends. */
  confirmTimeoutWarning() {
    this.meetingSession.timeoutWarning = 'seen';
  }

  /** Moves the user to a breakout group. */
  async joinMeetingGroupDiscussion({
    uuid = '',
    name = this.groups.getGroupInfo(uuid)?.name,
  }: MeetGroupInfo) {
    const groupName = name ?? '讨论组';
    await this.#move(uuid, { to: 'group', groupName }, '您已加入一个讨论组');
  }

  /** Moves the user from a group to the main meeting. */
  async backMainMeeting() {
    await this.#move(this.groups.mainUuid, { to: 'mainMeeting' }, '您已返回了主会场');
  }

  async #move(uuid: string | undefined, goal: Goal, readyNotice: string) {
    if (!uuid || uuid === this.uuid || this.isLeaving) return;
    await this.meetingSession.switcher.move(this, uuid, goal, readyNotice);
  }

  /** The user starts moving to another room. Until they are there, this room still receives push messages. */
  startLeaving(goal: Goal, type: LeaveType) {
    this.#stage.value = { name: 'leaving', goal };
    this.roomClient.engine.leave(type);
  }

  /** Another room has replaced this one. */
  close() {
    this.roomState.lastSeq = this.inbox.lastApplied.seq;
    this.roomClient.engine.leave(LeaveType.betweenGroups);
    this.#abortController.abort();
  }

  /** The user cancels the join: they leave, or if they were moving between rooms, return to the previous one. */
  cancelConnecting() {
    const stage = this.#stage.value;
    if (!('goal' in stage)) return;
    if (stage.goal.to === 'meeting') this.leaveMeeting();
    else this.meetingSession.switcher.cancelAttempt();
  }

  /** Whether the user is in the room as the member of this reply. The service may give them a new member id. */
  #isAlreadyIn({ mem }: CreateMeetSucModel, inWaitingRoom: boolean) {
    return this.isInWaitingRoom === inWaitingRoom && mem?.memid === this.selfMember.memid;
  }

  /** The host has admitted the user from the waiting room. */
  hostRequireJoinMeeting(reply: CreateMeetSucModel) {
    // the host may have moved a reconnecting user to the waiting room and back, which closed their media room
    const isReconnecting = this.roomClient.engine.connectionState.value === 'reconnecting';
    if (this.isLeaving || (this.#isAlreadyIn(reply, false) && !isReconnecting)) return;
    const { muteOnJoin, videoOffOnJoin } = this.joinOptions;
    const goal = { to: 'meeting' } as const;
    void this.meetingSession.switcher.enter(reply, { muteOnJoin, videoOffOnJoin, goal });
  }

  hostRequireJoinWaitingRoom(reply: CreateMeetSucModel) {
    this.#enterWaitingRoom(reply, '主持人将您移至等待室');
  }

  /**
   * A join reply for the waiting room, made from the one of this room, so that the user can enter without a request.
   * The waiting room belongs to the main meeting.
   */
  get waitingRoomReply(): CreateMeetSucModel {
    const { mainUuid: uuid = '' } = this.groups;
    const conf = { ...this.meetingSession.roomState(uuid).details.value, uuid };
    return { ...this.joinReplyFor(JoinType.waitingRoom), conf };
  }

  /** The service lists the user in the waiting room. */
  goToWaitingRoom() {
    this.#enterWaitingRoom(this.waitingRoomReply);
  }

  #enterWaitingRoom(reply: CreateMeetSucModel, notice?: string) {
    if (this.#isAlreadyIn(reply, true)) return;
    const entry = { ...this.joinOptions, readyNotice: undefined, notice };
    const join_param = { ...reply.join_param, join_type: JoinType.waitingRoom };
    void this.meetingSession.switcher.enter({ ...reply, join_param }, entry);
  }

  leaveMeeting(message = '离开会议') {
    this.#end(LeaveType.leave, 'left', message);
  }

  hostKickOutMeeting() {
    this.#end(LeaveType.removed, 'left', '主持人将您移出会议');
  }

  /** The meeting is over for everyone. */
  ended() {
    this.#end(LeaveType.end, 'ended', '会议已结束');
  }

  /** Joins this room again. The user is still a member, but the media connection is lost. */
  rejoin(notice?: string) {
    const { muteOnJoin, videoOffOnJoin } = this.joinOptions;
    void this.meetingSession.switcher.rejoin(this, {
      muteOnJoin,
      videoOffOnJoin,
      notice,
      goal: { to: 'meeting' },
    });
  }

  /** The media connection could not be restored. */
  connectionLost() {
    this.leaveMeeting('网络原因，已断开会议');
  }

  /** No room of the meeting can be joined. */
  fail({ why, message, cause }: JoinError) {
    if (cause === 'over') this.ended();
    else if (cause === 'removed') this.hostKickOutMeeting();
    else this.#end(LeaveType.leave, why, message);
  }

  /** Ends the main meeting and all its groups for everyone. */
  async endMeeting(): Promise<Outcome<unknown>> {
    const outcome = await api.httpEndMeeting({ ...this.actor, uuid: this.groups.mainUuid });
    if (outcome.ok) this.ended();
    return outcome;
  }

  /** The devices that are on now, for the next room. */
  get currentDevices(): MediaOptions {
    const { muteOnJoin, videoOffOnJoin } = this.joinOptions;
    if (this.isConnecting) return { muteOnJoin, videoOffOnJoin };
    return { muteOnJoin: !this.own.isMicWanted.value, videoOffOnJoin: !this.own.isCameraWanted.value };
  }

  #end(type: LeaveType, why: Over['why'], message: string) {
    if (this.signal.aborted) return;
    log.warning(`the meeting is over (${why}): ${message}`);
    const timedOut = why === 'ended' && this.meetingSession.timeoutWarning === 'given';
    this.roomClient.engine.leave(type);
    sendPresence(this.joinReply, 'leave');
    // the service may learn only from this message that the user has left, and the connection may be dead
    if (type === LeaveType.leave) webSocketManager.replaceSocket();
    this.#abortController.abort();
    this.meetingSession.end();
    session.meetingToken = '';
    this.#stage.value = { name: 'over', why, message, timedOut };
  }
}
