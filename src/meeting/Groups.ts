import { computed } from '@preact/signals';
import * as groups from '../api/groups';
import { httpGetMeetingInfo } from '../api/meeting';
import type { Outcome } from '../api/operation';
import {
  ConferenceType,
  GroupAction,
  type GroupMode,
  GroupState,
  type MeetGroup,
  type MeetGroupInfo,
} from '../api/records/meeting';
import { clock } from '../core/clock';
import { ok } from '../core/result';
import type { Meeting } from './Meeting';
import { syncMembership } from './membership';
import { OtherRooms } from './OtherRooms';
import { REQUEST_TIMEOUT_MS, withTimeout } from './retry';
import { groupToJoin, mustChooseGroup, ownGroup, splitIntoGroups } from './rules/groups';

/** How long to wait for the push message about new groups. */
const GROUPS_TIMEOUT_MS = 5000;

/**
 * `unStart`: the user is in the main meeting, and the groups haven't started. `groupOut`: the user is in the main
 * meeting while the groups are running. `groupIn`: the user is in a group.
 */
export type MeetGroupState = 'unStart' | 'groupOut' | 'groupIn';

/** The breakout groups of the meeting, while the user is in the main meeting or in one of them. */
export class Groups {
  readonly #otherRooms: OtherRooms;
  readonly #facts = computed(() => ({
    group: this.group.value,
    settings: this.meeting.settings.value,
    isHost: this.meeting.selfMember.isHost,
    groupUuid: this.meeting.selfMember.group_uuid,
  }));

  readonly isMainMeeting = computed(() => this.meeting.meetingInfo.value.conf_type !== ConferenceType.group);
  /** The group record of the main meeting. The service may not have sent one. */
  readonly #record = computed(() => {
    const { group } = this.meeting.meetingInfo.value;
    return this.#main.details.value.group ?? group;
  });
  readonly group = computed(() => {
    const { state = GroupState.none, group_list_info = [], ...record } = this.#record.value ?? {};
    const named = group_list_info.map((group) => ({ ...group, name: group.name || '讨论组' }));
    return { ...record, state, group_list_info: named };
  });
  readonly groupState = computed((): MeetGroupState => {
    if (!this.isMainMeeting.value) return 'groupIn';
    return this.group.value.state === GroupState.running ? 'groupOut' : 'unStart';
  });
  /** The members of all rooms. */
  readonly everybody = computed(() => {
    const { members } = this.meeting;
    const here = members.memberList.value;
    if (this.groupState.value === 'unStart') return here;
    return [...here, ...this.#otherRooms.members.value.filter(({ memid }) => !members.getMemberModel(memid))];
  });
  /** The groups with their members, and the members without a group. */
  readonly split = computed(() =>
    this.meeting.members.find(
      ['group_uuid'],
      splitIntoGroups,
      this.group.value.group_list_info,
      this.everybody.value,
    ),
  );
  /** The groups that have invited the host, the latest first. */
  readonly groupInviteList = computed(() =>
    this.meeting.meetingSession.hostInvitations.value.flatMap((uuid) => this.getGroupInfo(uuid) ?? []),
  );
  readonly getSelfGroupInfo = computed(() => ownGroup(this.#facts.value));
  /** The user's group while the groups are running. `undefined` for the host. */
  readonly isNeedShowJoinGroupDiscussion = computed(() => groupToJoin(this.#facts.value));
  /** The user is still in a group, but the groups have ended. */
  readonly isGroupOver = computed(
    () =>
      !this.isMainMeeting.value &&
      this.#record.value !== undefined &&
      this.group.value.state !== GroupState.running,
  );
  readonly isNeedSelectGroup = computed(() => !this.isGroupOver.value && mustChooseGroup(this.#facts.value));

  constructor(private readonly meeting: Meeting) {
    this.#otherRooms = new OtherRooms(meeting);
  }

  /** The host's broadcasts, until the user closes them. */
  get broadcast() {
    return this.meeting.meetingSession.broadcast;
  }

  /** Updates the groups from the main meeting, because members of a group don't get its push messages. */
  async refreshFromMain() {
    const { signal, isLeaving } = this.meeting;
    if (this.isMainMeeting.value || isLeaving) return;
    const wasRunning = this.group.value.state === GroupState.running;
    const main = await withTimeout(REQUEST_TIMEOUT_MS, signal, httpGetMeetingInfo(this.mainUuid));
    // the user may have returned to the main meeting, where push messages are newer
    if (!main.ok || !main.value.group || this.meeting.isLeaving) return;
    this.#setRecord(main.value.group);
    const { state, group_list_info } = this.group.value;
    if (wasRunning && state === GroupState.ended) this.markEnded();
    // the host has replaced the groups
    const isReplaced = group_list_info.length > 0 && !this.getGroupInfo(this.meeting.uuid);
    if (state === GroupState.running && isReplaced) void syncMembership(this.meeting, 'room ended');
  }

  get mainUuid(): string | undefined {
    return this.isMainMeeting.value ? this.meeting.uuid : this.meeting.meetingInfo.value.group?.master_uuid;
  }

  /** The state of the main meeting. */
  get #main() {
    return this.meeting.meetingSession.roomState(this.mainUuid ?? '');
  }

  /** The password of the main meeting. */
  get password(): string {
    return this.#main.details.value.password ?? '';
  }

  get #mainActor() {
    return { uuid: this.mainUuid, operator: this.meeting.selfMember.memid };
  }

  getGroupInfo(uuid: string): MeetGroupInfo | undefined {
    return this.group.value.group_list_info.find((group) => group.uuid === uuid);
  }

  /** Creates groups, and resolves when the client knows them. */
  createMeetingGroup = async (group_num: number, mode: GroupMode, startAtOnce: boolean) => {
    let stop = () => {};
    const changed = new Promise<void>((done) => {
      stop = this.meeting.events.on('MeetingGroupOrGroupMemberChange', () => done());
    });
    const outcome = await groups.httpCreateAndStartGroup({
      ...this.meeting.actor,
      state: startAtOnce ? GroupAction.createAndStart : GroupAction.create,
      mode,
      group_num,
    });
    if (outcome.ok) await Promise.race([changed, clock.sleep(GROUPS_TIMEOUT_MS)]);
    stop();
    return outcome;
  };
  startMeetingGroup = () =>
    groups.httpCreateAndStartGroup({ ...this.meeting.actor, state: GroupAction.start });
  endMeetingGroup = () => groups.httpCreateAndStartGroup({ ...this.#mainActor, state: GroupAction.end });

  addMeetingGroup = (group_name: string) => groups.httpAddMeetingGroup({ ...this.meeting.actor, group_name });
  deleteMeetingGroup = (group_uuid: string) =>
    groups.httpDeleteMeetingGroup({ ...this.meeting.actor, group_uuid });
  changeMeetingGroupName = (group_name: string, group_uuid: string) =>
    groups.httpEditMeetingGroup({ ...this.meeting.actor, group_name, group_uuid });

  /** Assigns the user to a group. If the groups are running, the user also joins it. */
  joinGroup = async (group: MeetGroupInfo): Promise<Outcome<unknown>> => {
    const { memid, group_uuid } = this.meeting.selfMember;
    const outcome =
      group_uuid === group.uuid
        ? ok(undefined)
        : await this.moveMeetingGroupMembers([memid], { from: group_uuid || undefined, to: group.uuid });
    const isRunning = this.group.value.state === GroupState.running;
    if (outcome.ok && isRunning) void this.meeting.joinMeetingGroupDiscussion(group);
    return outcome;
  };

  /** Moves the user to the main meeting. Members stay assigned to their group, but the host doesn't. */
  leaveGroup = async (): Promise<Outcome<unknown>> => {
    const { memid, group_uuid, isHost } = this.meeting.selfMember;
    const unassigned =
      isHost && group_uuid ? this.moveMeetingGroupMembers([memid], { from: group_uuid }) : ok(undefined);
    if (this.isMainMeeting.value) return unassigned;
    await this.meeting.backMainMeeting();
    return ok(undefined);
  };

  /** Moves members from one group to another. `from` and `to` default to the main meeting. */
  moveMeetingGroupMembers = (mems: string[], { from = this.mainUuid, to = this.mainUuid }) =>
    groups.httpMoveMeetingGroupMember({ ...this.#mainActor, mems, from, to });
  /** Requests the members of all rooms. */
  getGroupMeetingAllMember = () => groups.httpGetGroupMeetingAllMember(this.#mainActor);

  meetingGroupSendBroadcast = (content: string) =>
    groups.httpMeetingGroupSendBroadcast({ ...this.#mainActor, content });
  /** Invites the host to the current group. */
  meetingGroupSend = () =>
    groups.httpMeetingGroupInviteHost({ ...this.#mainActor, group_uuid: this.meeting.uuid });

  /** The groups have started or ended. */
  changeState(change: MeetGroup) {
    this.clearHostInvitations();
    this.#change(change);
  }

  markEnded() {
    this.changeState({ state: GroupState.ended });
    this.meeting.events.emit('MeetingGroupOrGroupMemberChange');
  }

  /** A group was added, renamed or deleted. */
  changeList(change: (list: MeetGroupInfo[]) => MeetGroupInfo[]) {
    this.#change({ group_list_info: change(this.group.value.group_list_info) });
  }

  addHostInvitation(uuid: string) {
    this.removeHostInvitation(uuid);
    this.meeting.meetingSession.hostInvitations.value = [
      uuid,
      ...this.meeting.meetingSession.hostInvitations.value,
    ];
  }

  removeHostInvitation(uuid: string) {
    const { hostInvitations } = this.meeting.meetingSession;
    hostInvitations.value = hostInvitations.value.filter((other) => other !== uuid);
  }

  clearHostInvitations() {
    this.meeting.meetingSession.hostInvitations.value = [];
  }

  addBroadcast(text: string) {
    this.broadcast.value = [text, this.broadcast.value].filter(Boolean).join('\n') || undefined;
  }

  #change(change: MeetGroup) {
    this.#setRecord({ ...this.group.value, ...change });
  }

  #setRecord(group: MeetGroup) {
    const { details } = this.#main;
    details.value = { ...details.value, group };
  }
}
