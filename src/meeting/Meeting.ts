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
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { Attempts } from '../core/lifetime';
import { deleteBeJoinMeeting } from '../core/localLists';
import { logger } from '../core/log';
import { session } from '../core/session';
import { LeaveType } from '../media/protocol';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { Chat } from './Chat';
import { connect } from './connect';
import { Groups } from './Groups';
import { Invitations } from './Invitations';
import { Members } from './Members';
import type { Moments } from './moments';
import { OwnDevices } from './OwnDevices';
import type { Obstacle } from './obstacles';
import { operationsOf } from './operations';
import { LONGEST_ANSWER, ownTurn, within } from './patiently';
import { applyEvent } from './push/events';
import { Inbox } from './push/Inbox';
import { keepListening } from './push/keepListening';
import { announce, webSocketManager } from './push/WebSocketManager';
import { Quality } from './Quality';
import { Recording } from './Recording';
import { reload, reloadTwice } from './reload';
import { Share } from './Share';
import type { RoomMemory, Stay } from './Stay';
import type { Goal, Over, Stage } from './stage';
import { WaitingRoom } from './WaitingRoom';
import { bringToPlace } from './whereabouts';

const log = logger('Meeting');

const QUALITY_PERIOD = 60_000;

export interface Devices {
  muteOnJoin: boolean;
  videoOffOnJoin: boolean;
}

/** How somebody comes into a meeting. */
export interface Entry extends Devices {
  /** What the way in looks like. */
  goal: Goal;
  /** Told as soon as the person is inside. */
  readyNotice?: string;
  /** Told in its place, also at the door; "" is a failure without words. */
  notice?: string;
}

/**
 * One entry into a meeting, a group or a waiting room, with all that belongs to it. It is never used again: who
 * leaves and returns gets a new one, and whatever comes late for this one disturbs nobody. What goes along from room to
 * room is in its `stay`.
 */
export class Meeting {
  readonly uuid: string;
  readonly events = new Events<Moments>();
  readonly #life = new AbortController();
  /** Ends when the person leaves, or has come into another room. */
  readonly signal = this.#life.signal;

  readonly #stage;
  readonly stage;
  /** What is kept of this room. */
  readonly memory: RoomMemory;
  /** The meeting as the service describes it. */
  readonly meetingInfo = computed(() => this.memory.details.value);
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
  /** What can be asked of the service, under the names of its table. */
  readonly operations = operationsOf(this);

  readonly inbox = new Inbox(
    {
      isHere: (uuid) => uuid === this.uuid,
      take: (message, row) => applyEvent(this, message, row),
      fetchLost: (row, seq) => {
        const lost = api.httpGetMeetingLoseMessage({ isMember: row === 'mem_seq', seq, uuid: this.uuid });
        return within(LONGEST_ANSWER, this.signal, lost);
      },
      reload: (row) => void (row === 'seq' ? reloadTwice(this) : reload(this, row)),
    },
    this.signal,
  );

  /** Of those who go on asking for the same list only the latest does. */
  readonly loads = { seq: new Attempts(this.signal), mem_seq: new Attempts(this.signal) };

  constructor(
    readonly reply: CreateMeetSucModel,
    readonly entry: Entry,
    readonly stay: Stay,
    readonly roomClient: RoomClientRepository,
  ) {
    const { conf = {}, mem = {} } = reply;
    this.#stage = signal<Stage>({ name: 'connecting', goal: entry.goal });
    this.stage = computed(() => this.#stage.value);
    this.uuid = conf.uuid ?? '';
    this.memory = stay.room(this.uuid);
    stay.memids.add(mem.memid);
    this.members = new Members(mem);
    this.inbox.last.seq = this.memory.lastSeq;
    this.setInfo({ ...this.meetingInfo.value, ...conf });
    const { devices } = roomClient.engine;
    if (stay.camera) devices.keepCamera(stay.camera);
    stay.camera = devices;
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

  /** On the way in. */
  get isComing() {
    return this.#stage.value.name === 'connecting';
  }

  /** The person is on the way to another room, or out. */
  get hasLeft() {
    return this.signal.aborted || this.#stage.value.name === 'leaving';
  }

  /**
   * Begins with the join reply: the way into the media room, or the wait to be let in. Answers what stands in the way;
   * `wanted` ends when the person goes elsewhere.
   */
  async start(wanted: AbortSignal): Promise<Obstacle | undefined> {
    webSocketManager.events.on('messages', (messages) => this.inbox.receive(messages), this.signal);
    webSocketManager.events.on('connected', () => void this.#resume(), this.signal);
    void keepListening(this);
    announce(this.reply, 'join');
    if (!this.isAtTheDoor) return connect(this, wanted);
    this.#arrive('waitingRoom');
    void bringToPlace(this);
    return undefined;
  }

  /** The media room is open, and who is there is known. */
  connected() {
    this.#arrive('inMeeting');
    deleteBeJoinMeeting(this.uuid);
    this.share.tellEnd();
    clock.every(QUALITY_PERIOD, () => void this.quality.upload(), this.signal);
  }

  #arrive(name: 'waitingRoom' | 'inMeeting') {
    this.#stage.value = { name };
    const { notice, readyNotice } = this.entry;
    if (name === 'inMeeting') this.groups.visited(this.uuid);
    const told = notice ?? (name === 'inMeeting' ? readyNotice : undefined);
    if (told !== undefined) this.tell(told);
  }

  /** What was pushed while the push channel was away is lost. */
  async #resume() {
    if (!(await ownTurn(this))) return;
    if (!this.isComing) await reload(this);
    if (!this.hasLeft) announce(this.reply, 'join');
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

  /** Takes over how the service describes the meeting. */
  setInfo(info: CreateMeetModel) {
    this.memory.details.value = info;
    this.heedMuteAll();
  }

  /**
   * That all are muted counts once: whoever was may since have got the word. Nobody mutes the host; as long as it isn't
   * `isSure` who that is, it counts again.
   */
  heedMuteAll(isSure = false) {
    const isOn = this.settings.value.is_mute_all === 1;
    const isHeeded = this.memory.isMuteAllHeeded;
    if (isOn && !isHeeded) this.own.onHostRequireMute();
    this.memory.isMuteAllHeeded = isOn && (isHeeded || isSure || !this.selfMember.isHost);
  }

  changeInfo(change: CreateMeetModel) {
    this.memory.details.value = { ...this.meetingInfo.value, ...change };
  }

  /** The settings that people may change during a meeting; the others hold from its start. */
  changeSettings({
    is_allow_kickout_rejoin,
    is_allow_whiteboard_change,
    is_allow_group_meeting,
    ...changed
  }: Settings) {
    const before = this.settings.value;
    this.changeInfo({ settings: { ...before, ...changed } });
    // the service may tell all settings whenever one has changed
    const { is_mute_all, is_allow_unmute_self, ...others } = changed;
    const isOfOthers = Object.entries(others).some(([key, value]) => before[key as keyof Settings] !== value);
    if (is_mute_all === undefined || (is_mute_all === before.is_mute_all && isOfOthers)) return;
    this.memory.isMuteAllHeeded = false;
    this.heedMuteAll();
    if (this.selfMember.isHost) void this.#heedAsWhoTheyAre();
  }

  /** Whoever takes themselves for the host may have missed that they are no more. */
  async #heedAsWhoTheyAre() {
    await this.inbox.fetchMissed();
    await this.inbox.run('mem_seq', async () => this.heedMuteAll(true));
  }

  /** The meeting's time is nearly up. */
  soonEnds() {
    this.stay.timeoutWarning ??= 'given';
    this.events.emit('HostRequest', 'meetingTime');
  }

  /** The person has seen the warning, and needs no other word when the time is up. */
  confirmTimeoutWarning() {
    this.stay.timeoutWarning = 'seen';
  }

  /** Enters a breakout group. */
  async joinMeetingGroupDiscussion({
    uuid = '',
    name = this.groups.getGroupInfo(uuid)?.name,
  }: MeetGroupInfo) {
    const groupName = name ?? '讨论组';
    await this.#move(uuid, { to: 'group', groupName }, '您已加入一个讨论组');
  }

  /** Returns from a group. */
  async backMainMeeting() {
    await this.#move(this.groups.mainUuid, { to: 'mainMeeting' }, '您已返回了主会场');
  }

  async #move(uuid: string | undefined, goal: Goal, readyNotice: string) {
    if (!uuid || uuid === this.uuid || this.hasLeft) return;
    await this.stay.way.move(this, uuid, goal, readyNotice);
  }

  /** The person leaves this room for another one; until they are there, this is still heard. */
  setOut(goal: Goal, type: LeaveType) {
    this.#stage.value = { name: 'leaving', goal };
    this.roomClient.engine.leave(type);
  }

  /** No other room has let them in: they are on the way back. */
  turnRound() {
    const stage = this.#stage.value;
    if (stage.name === 'leaving') this.#stage.value = { ...stage, name: 'connecting' };
  }

  /** Another room has taken its place: until then the service had the person here. */
  close() {
    this.memory.lastSeq = this.inbox.last.seq;
    this.roomClient.engine.leave(LeaveType.betweenGroups);
    this.#life.abort();
  }

  /** Hangs up on the way into a meeting, or goes back on that between its rooms. */
  turnBack() {
    const stage = this.#stage.value;
    if (!('goal' in stage)) return;
    if (stage.goal.to === 'meeting') this.leaveMeeting();
    else this.stay.way.turnBack();
  }

  /** As the member whom this reply names; the service may make them another one. */
  #isThere({ mem }: CreateMeetSucModel, atTheDoor: boolean) {
    return this.isAtTheDoor === atTheDoor && mem?.memid === this.selfMember.memid;
  }

  /** The person was let in from the waiting room. */
  hostRequireJoinMeeting(reply: CreateMeetSucModel) {
    if (this.hasLeft || this.#isThere(reply, false)) return;
    const { muteOnJoin, videoOffOnJoin } = this.entry;
    void this.stay.way.enter(reply, { muteOnJoin, videoOffOnJoin, goal: { to: 'meeting' } });
  }

  hostRequireJoinWaitingRoom(reply: CreateMeetSucModel) {
    this.#goToTheDoor(reply, '主持人将您移至等待室');
  }

  /** The service has the person there: the waiting room is that of the main meeting. */
  goToTheDoor() {
    const { mainUuid: uuid = '' } = this.groups;
    const conf = { ...this.stay.room(uuid).details.value, uuid };
    this.#goToTheDoor({ ...this.replyAt(JoinType.waitingRoom), conf });
  }

  #goToTheDoor(reply: CreateMeetSucModel, notice?: string) {
    if (this.#isThere(reply, true)) return;
    const entry = { ...this.entry, readyNotice: undefined, notice };
    const join_param = { ...reply.join_param, join_type: JoinType.waitingRoom };
    void this.stay.way.enter({ ...reply, join_param }, entry);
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

  /** The person is a member here, and has lost the media room. */
  comeAnew(notice?: string) {
    const { muteOnJoin, videoOffOnJoin } = this.entry;
    void this.stay.way.comeAnew(this, { muteOnJoin, videoOffOnJoin, notice, goal: { to: 'meeting' } });
  }

  /** The media room did not come back. */
  lost() {
    this.leaveMeeting('网络原因，已断开会议');
  }

  /** No room of the meeting can be entered. */
  fail({ why, message, by }: Obstacle) {
    if (by === 'over') this.ended();
    else if (by === 'removed') this.hostKickOutMeeting();
    else this.#end(LeaveType.leave, why, message);
  }

  /** Ends the main meeting, with all its groups, for everybody. */
  async endMeeting(): Promise<Outcome<unknown>> {
    const outcome = await api.httpEndMeeting({ ...this.at, uuid: this.groups.mainUuid });
    if (outcome.ok) this.ended();
    return outcome;
  }

  /** What is on now, for the next room. */
  get devicesNow(): Devices {
    if (this.isComing) return this.entry;
    return { muteOnJoin: !this.own.isMicWanted.value, videoOffOnJoin: !this.own.isCameraWanted.value };
  }

  #end(type: LeaveType, why: Over['why'], message: string) {
    if (this.signal.aborted) return;
    log.warning(`over: ${why}, ${message}`);
    const timedOut = why === 'ended' && this.stay.timeoutWarning === 'given';
    this.roomClient.engine.leave(type);
    announce(this.reply, 'leave');
    // only the push channel may tell the service that they have left, and its line may be dead
    if (type === LeaveType.leave) webSocketManager.refresh();
    this.#life.abort();
    this.stay.end();
    session.meetingToken = '';
    this.#stage.value = { name: 'over', why, message, timedOut };
  }
}
