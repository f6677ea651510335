import { computed, signal } from '@preact/signals';
import { failureText, type HttpErrorModel } from '../api/failures';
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
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import { EventBus } from '../core/EventBus';
import { Events } from '../core/Events';
import { deleteBeJoinMeeting } from '../core/localLists';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { sources } from '../media/sources';
import { Chat } from './Chat';
import { catchUp } from './catchUp';
import { isSentAway } from './closedRoom';
import { connect } from './connect';
import { withDevices } from './destinations';
import { Groups } from './Groups';
import { Invitations } from './Invitations';
import { Members } from './Members';
import type { Moments } from './moments';
import { placeOf } from './notHere';
import { OwnDevices } from './OwnDevices';
import { operationsOf } from './operations';
import { applyEvent } from './push/events';
import { Inbox } from './push/Inbox';
import { announce, webSocketManager } from './push/WebSocketManager';
import { watchSilence } from './push/watchSilence';
import { Quality } from './Quality';
import { Recording } from './Recording';
import { loadEarly, reload } from './reload';
import { Share } from './Share';
import type { Connecting, Over, Stage } from './stage';
import { WaitingRoom } from './WaitingRoom';
import { Way } from './Way';

const QUALITY_PERIOD = 60_000;

/** How somebody comes into a meeting. */
export interface Entry {
  muteOnJoin: boolean;
  videoOffOnJoin: boolean;
  /** What the way in looks like. */
  connecting: Connecting;
  /** Told as soon as the person is there; "" is a failure without words. */
  readyNotice?: string;
}

/** What a meeting needs of its surroundings. */
export interface Surroundings {
  openRoom(): RoomClientRepository;
  /** The person goes on into another room: a new meeting takes the place of this one. */
  enter(reply: CreateMeetSucModel, entry: Entry): void;
}

/**
 * One entry into a meeting, a group or a waiting room, with all that belongs to it. It is never used again: who
 * leaves and returns gets a new one, and whatever comes late for this one disturbs nobody.
 */
export class Meeting {
  readonly uuid: string;
  readonly events = new Events<Moments>();
  readonly #life = new AbortController();
  /** Ends when the person leaves. */
  readonly signal = this.#life.signal;

  readonly #stage = signal<Stage>({ name: 'connecting', to: 'meeting' });
  readonly stage = computed(() => this.#stage.value);
  readonly #info = signal<CreateMeetModel>({});
  /** The meeting as the service describes it. */
  readonly meetingInfo = computed(() => this.#info.value);
  readonly settings = computed(() => this.#info.value.settings ?? {});

  readonly members: Members;
  readonly groups: Groups;
  readonly waitingRoom = new WaitingRoom();
  readonly chat: Chat;
  readonly own = new OwnDevices(this);
  readonly share = new Share(this);
  readonly recording: Recording;
  readonly invitations = new Invitations(this);
  readonly quality = new Quality(this);
  /** What can be asked of the service, under the names of its table. */
  readonly operations = operationsOf(this);
  readonly roomClient: RoomClientRepository;
  readonly way: Way;

  readonly inbox = new Inbox(
    {
      isHere: (uuid) => uuid === this.uuid,
      take: (message, row) => applyEvent(this, message, row),
      fetchLost: (row, seq) =>
        api.httpGetMeetingLoseMessage({ isMember: row === 'mem_seq', seq, uuid: this.uuid }),
      reload: (row) => reload(this, row),
    },
    this.signal,
  );
  /** That the meeting's time is nearly up: whether the person has been told, and has seen it. */
  #timeoutWarning?: 'given' | 'seen';
  /** Details and members are known, the person among them. */
  isKnown = false;

  constructor(
    readonly reply: CreateMeetSucModel,
    readonly entry: Entry,
    private readonly surroundings: Surroundings,
    /** Where the person comes from, if from a room of the same meeting. */
    from?: Meeting,
  ) {
    const { conf = {}, mem = {} } = reply;
    this.uuid = conf.uuid ?? '';
    this.#info.value = conf;
    this.members = new Members(mem);
    this.chat = new Chat(this, from?.chat);
    this.groups = new Groups(this, from?.groups);
    this.recording = new Recording(this, from?.uuid === this.uuid ? from.recording : undefined);
    if (from) this.#timeoutWarning = from.#timeoutWarning;
    this.roomClient = surroundings.openRoom();
    if (from) this.roomClient.engine.devices.keepCamera(from.roomClient.engine.devices);
    const steps = {
      show: (connecting: Connecting) => {
        this.#stage.value = connecting;
      },
      leave: () => this.#leaveRoom(LeaveType.betweenGroups),
      enter: (next: CreateMeetSucModel, nextEntry: Entry) => this.#continueIn(next, nextEntry),
      giveUp: (error: HttpErrorModel) => this.#giveUp('', error),
    };
    this.way = new Way(this, steps, from?.way);
  }

  get selfMember() {
    return this.members.selfMember;
  }

  /** In its waiting room, not inside. */
  get isAtTheDoor() {
    return this.reply.join_param?.join_type === JoinType.waitingRoom;
  }

  /** Who asks what of which meeting. */
  get at() {
    return { uuid: this.uuid, operator: this.selfMember.memid };
  }

  /** Begins with the join reply: the way into the media room, or the wait to be let in. */
  start() {
    webSocketManager.events.on('messages', (messages) => this.inbox.receive(messages), this.signal);
    webSocketManager.events.on('connected', () => this.inbox.run(() => this.#resume()), this.signal);
    watchSilence(this);
    announce(this.reply, 'join');
    if (this.isAtTheDoor) {
      void placeOf(this);
      return this.#arrive('waitingRoom');
    }
    this.#stage.value = this.entry.connecting;
    void connect(this, this.way.begin());
  }

  /** The media room is open. */
  async connected() {
    if (!(await clock.sleep(0, this.signal))) return;
    this.#arrive('inMeeting');
    if (this.settings.value.is_mute_all === 1) this.own.onHostRequireMute();
    announce(this.reply, 'join');
    deleteBeJoinMeeting(this.uuid);
    /** A share that ended with its room is over for others only when they are told. */
    if (this.selfMember.share_status) void this.roomClient.engine.own.begin(sources.screen, true);
    clock.every(QUALITY_PERIOD, () => void this.quality.upload(), this.signal);
  }

  #arrive(name: 'waitingRoom' | 'inMeeting') {
    this.#stage.value = { name };
    this.way.arrived();
    if (this.entry.readyNotice !== undefined) this.tell(this.entry.readyNotice);
  }

  /** What was pushed while the push channel was away is lost. */
  async #resume() {
    const isComing = this.#stage.value.name === 'connecting';
    if (await (isComing ? loadEarly(this) : catchUp(this))) announce(this.reply, 'join');
  }

  /** The join reply at hand, for the same member in the room or its waiting room as it is now. */
  replyAt(join_type: JoinType): CreateMeetSucModel {
    const { username } = this.selfMember;
    const mem_type = join_type === JoinType.waitingRoom ? MemType.waiting : MemType.meeting;
    return {
      ...this.reply,
      mem: { ...this.reply.mem, username, mem_type },
      join_param: { ...this.reply.join_param, join_type },
    };
  }

  /** The service may refuse without a word. */
  tell(text: string, icon?: 'complete' | 'fail') {
    this.events.emit('notice', { text: text || '操作失败', icon });
  }

  setInfo(info: CreateMeetModel) {
    this.#info.value = info;
  }

  changeInfo(change: CreateMeetModel) {
    this.setInfo({ ...this.#info.value, ...change });
  }

  /** The settings that people may change during a meeting; the others hold from its start. */
  changeSettings({
    is_allow_kickout_rejoin,
    is_allow_whiteboard_change,
    is_allow_group_meeting,
    ...changed
  }: Settings) {
    this.changeInfo({ settings: { ...this.settings.value, ...changed } });
    if (changed.is_mute_all === 1) this.own.onHostRequireMute();
  }

  /** The meeting's time is nearly up. */
  soonEnds() {
    this.#timeoutWarning ??= 'given';
    this.events.emit('HostRequest', 'meetingTime');
  }

  /** The person has seen the warning, and needs no other word when the time is up. */
  confirmTimeoutWarning() {
    this.#timeoutWarning = 'seen';
  }

  /** Enters a breakout group. */
  async joinMeetingGroupDiscussion({ uuid, name: groupName = '' }: MeetGroupInfo) {
    await this.#move(uuid, { name: 'connecting', to: 'group', groupName }, '您已加入一个讨论组');
  }

  /** Returns from a group. */
  async backMainMeeting() {
    await this.#move(this.groups.mainUuid, { name: 'connecting', to: 'mainMeeting' }, '您已返回了主会场');
  }

  async #move(uuid: string | undefined, connecting: Connecting, readyNotice: string) {
    if (!uuid || uuid === this.uuid || this.#stage.value.name !== 'inMeeting') return;
    await this.way.move(uuid, connecting, readyNotice);
  }

  /** Hangs up on the way into a meeting, or goes back on that between its rooms. */
  turnBack() {
    const stage = this.#stage.value;
    if (stage.name !== 'connecting') return;
    if (stage.to === 'meeting' || !this.way.turnBack()) this.leaveMeeting();
  }

  /** The host has let the person in from the waiting room. */
  hostRequireJoinMeeting(reply: CreateMeetSucModel) {
    if (this.#stage.value.name !== 'waitingRoom') return;
    announce(this.reply, 'leave');
    const connecting = { name: 'connecting', to: 'meeting' } as const;
    this.#continueIn(reply, { ...this.entry, connecting, readyNotice: undefined });
  }

  hostRequireJoinWaitingRoom(reply: CreateMeetSucModel) {
    if (this.#stage.value.name === 'waitingRoom') return;
    const entry = { ...this.entry, ...this.devicesNow, readyNotice: '主持人将您移至等待室' };
    const join_param = { ...reply.join_param, join_type: JoinType.waitingRoom };
    this.#leaveRoom(LeaveType.toWaitingRoom);
    this.#continueIn({ ...reply, join_param }, entry);
  }

  leaveMeeting(message = '离开会议') {
    this.#end(LeaveType.leave, 'left', message);
  }

  hostKickOutMeeting() {
    this.#end(LeaveType.removed, 'left', '主持人将您移出会议');
  }

  /** The service says that the meeting is over. */
  ended() {
    this.#end(LeaveType.end, 'ended', '会议已结束');
  }

  /** The service, or the SFU, does not have the person here any more. */
  lost() {
    this.leaveMeeting(isSentAway(this) ? '您已在别处入会或被移出会议' : '网络原因，已断开会议');
  }

  /** The person can't come in: whoever was in another room before returns there, and learns why. */
  fail(what: string, error?: HttpErrorModel) {
    if (!this.way.isMovingOn && !this.way.goElsewhere(error?.msg ?? '')) this.#giveUp(what, error);
  }

  #giveUp(what: string, error?: HttpErrorModel) {
    if (error && isResult(error, ResultCode.noSuchMeeting)) return this.ended();
    this.#end(LeaveType.leave, 'failed', `连接会议失败,${what}${error ? failureText(error) : ''}`);
  }

  /** Ends the main meeting, with all its groups, for everybody. */
  async endMeeting(): Promise<Outcome<unknown>> {
    const outcome = await api.httpEndMeeting({ ...this.at, uuid: this.groups.mainUuid });
    if (outcome.ok) this.ended();
    return outcome;
  }

  /** What is on now, for the next room. */
  get devicesNow() {
    return { muteOnJoin: !this.own.isMicWanted.value, videoOffOnJoin: !this.own.isCameraWanted.value };
  }

  /** Opens the media room anew in which the person is. */
  enterAgain() {
    const readyNotice = this.share.isWanted.value ? sources.screen.texts.lost : undefined;
    const entry = { ...this.entry, ...this.devicesNow, readyNotice };
    this.way.enterAgain(withDevices(this.replyAt(JoinType.join)), entry);
  }

  #continueIn(reply: CreateMeetSucModel, entry: Entry) {
    this.roomClient.engine.leave();
    this.#life.abort();
    this.surroundings.enter(reply, entry);
  }

  #leaveRoom(type: LeaveType) {
    this.roomClient.engine.leave(type);
    announce(this.reply, 'leave');
  }

  #end(type: LeaveType, why: Over['why'], message: string) {
    if (this.signal.aborted) return;
    const timedOut = why === 'ended' && this.#timeoutWarning === 'given';
    this.#leaveRoom(type);
    this.#life.abort();
    session.meetingToken = '';
    this.#stage.value = { name: 'over', why, message, timedOut };
    EventBus.emit('leaveMeet');
  }
}
