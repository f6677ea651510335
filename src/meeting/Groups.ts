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
import { groupToJoin, mustChooseGroup, ownGroup, splitUp } from './rules/groups';

/** How long the news of groups that were created may take, in milliseconds. */
const GROUPS_TIMEOUT_MS = 5000;

/** In the main meeting before or after a discussion, there while it runs, or inside a group. */
export type MeetGroupState = 'unStart' | 'groupOut' | 'groupIn';

/** The breakout groups of the main meeting, seen from there or from inside one of them. */
export class Groups {
  readonly #otherRooms: OtherRooms;
  readonly #facts = computed(() => ({
    group: this.group.value,
    settings: this.meeting.settings.value,
    isHost: this.meeting.selfMember.isHost,
    groupUuid: this.meeting.selfMember.group_uuid,
  }));

  readonly isMainMeeting = computed(() => this.meeting.meetingInfo.value.conf_type !== ConferenceType.group);
  /** As the service has told it: perhaps nothing. */
  readonly #record = computed(() => {
    const { group } = this.meeting.meetingInfo.value;
    return this.#main.details.value.group ?? group;
  });
  readonly group = computed(() => {
    const { group_list_info = [], ...record } =
      this.#record.value ?? ({ state: GroupState.none } as MeetGroup);
    const named = group_list_info.map((group) => ({ ...group, name: group.name || '讨论组' }));
    return { ...record, group_list_info: named };
  });
  readonly groupState = computed((): MeetGroupState => {
    if (!this.isMainMeeting.value) return 'groupIn';
    return this.group.value.state === GroupState.running ? 'groupOut' : 'unStart';
  });
  /** Everybody of the whole meeting, wherever they are. */
  readonly everybody = computed(() => {
    const { members } = this.meeting;
    const here = members.memberList.value;
    if (this.groupState.value === 'unStart') return here;
    return [...here, ...this.#otherRooms.members.value.filter(({ memid }) => !members.getMemberModel(memid))];
  });
  /** The groups with their members, and who belongs to none. */
  readonly split = computed(() =>
    this.meeting.members.find(
      ['group_uuid'],
      splitUp,
      this.group.value.group_list_info,
      this.everybody.value,
    ),
  );
  /** Groups that asked the host to come and wait for that, the latest first. */
  readonly groupInviteList = computed(() =>
    this.meeting.meetingSession.hostInvitations.value.flatMap((uuid) => this.getGroupInfo(uuid) ?? []),
  );
  readonly getSelfGroupInfo = computed(() => ownGroup(this.#facts.value));
  /** The own group while a discussion runs; nothing for the host. */
  readonly isNeedShowJoinGroupDiscussion = computed(() => groupToJoin(this.#facts.value));
  /** The person sits in a group whose discussion has ended; the host may have made others since. */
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

  /** What the host has said to all rooms, until the person puts it away in any of them. */
  get broadcast() {
    return this.meeting.meetingSession.broadcast;
  }

  /** Who is in a group hears only from the main meeting which there are by now, and that the discussion is over. */
  async refreshFromMain() {
    const { signal, isLeaving } = this.meeting;
    if (this.isMainMeeting.value || isLeaving) return;
    const wasRunning = this.group.value.state === GroupState.running;
    const main = await withTimeout(REQUEST_TIMEOUT_MS, signal, httpGetMeetingInfo(this.mainUuid));
    // in the main meeting they have since heard more
    if (!main.ok || !main.value.group || this.meeting.isLeaving) return;
    this.#setRecord(main.value.group);
    const { state, group_list_info } = this.group.value;
    if (wasRunning && state === GroupState.ended) this.endDiscussion();
    // the host has made other groups, of which this one is told nothing
    const isReplaced = group_list_info.length > 0 && !this.getGroupInfo(this.meeting.uuid);
    if (state === GroupState.running && isReplaced) void syncMembership(this.meeting, 'room ended');
  }

  get mainUuid(): string | undefined {
    return this.isMainMeeting.value ? this.meeting.uuid : this.meeting.meetingInfo.value.group?.master_uuid;
  }

  /** What is kept of the main meeting. */
  get #main() {
    return this.meeting.meetingSession.roomState(this.mainUuid ?? '');
  }

  /** With which the main meeting is joined anew. */
  get password(): string {
    return this.#main.details.value.password ?? '';
  }

  get #mainActor() {
    return { uuid: this.mainUuid, operator: this.meeting.selfMember.memid };
  }

  getGroupInfo(uuid: string): MeetGroupInfo | undefined {
    return this.group.value.group_list_info.find((group) => group.uuid === uuid);
  }

  /** Done once the new groups are known here. */
  createMeetingGroup = async (group_num: number, mode: GroupMode, startAtOnce: boolean) => {
    let stop = () => {};
    const known = new Promise<void>((done) => {
      stop = this.meeting.events.on('MeetingGroupOrGroupMemberChange', () => done());
    });
    const outcome = await groups.httpCreateAndStartGroup({
      ...this.meeting.actor,
      state: startAtOnce ? GroupAction.createAndStart : GroupAction.create,
      mode,
      group_num,
    });
    if (outcome.ok) await Promise.race([known, clock.sleep(GROUPS_TIMEOUT_MS)]);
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

  /** Takes the person into a group, at once if a discussion runs there. */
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

  /** Takes the person back to the main meeting. The host belongs to no group then, the others still to theirs. */
  leaveGroup = async (): Promise<Outcome<unknown>> => {
    const { memid, group_uuid, isHost } = this.meeting.selfMember;
    const freed =
      isHost && group_uuid ? this.moveMeetingGroupMembers([memid], { from: group_uuid }) : ok(undefined);
    if (this.isMainMeeting.value) return freed;
    await this.meeting.backMainMeeting();
    return ok(undefined);
  };

  /** Moves members from one group to another; without a group it is the main meeting. */
  moveMeetingGroupMembers = (mems: string[], { from = this.mainUuid, to = this.mainUuid }) =>
    groups.httpMoveMeetingGroupMember({ ...this.#mainActor, mems, from, to });
  /** Everybody in the main meeting and in all groups. */
  getGroupMeetingAllMember = () => groups.httpGetGroupMeetingAllMember(this.#mainActor);

  meetingGroupSendBroadcast = (content: string) =>
    groups.httpMeetingGroupSendBroadcast({ ...this.#mainActor, content });
  /** Asks the host to come into the group in which the person is. */
  meetingGroupSend = () =>
    groups.httpMeetingGroupInviteHost({ ...this.#mainActor, group_uuid: this.meeting.uuid });

  /** The service told that the discussion has started or ended. */
  changeDiscussion(change: MeetGroup) {
    this.clearHostInvitations();
    this.#change(change);
  }

  endDiscussion() {
    this.changeDiscussion({ state: GroupState.ended });
    this.meeting.events.emit('MeetingGroupOrGroupMemberChange');
  }

  /** A group came, got another name, or is gone. */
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

  addBroadcast(words: string) {
    this.broadcast.value = [words, this.broadcast.value].filter(Boolean).join('\n') || undefined;
  }

  #change(change: MeetGroup) {
    this.#setRecord({ ...this.group.value, ...change });
  }

  #setRecord(group: MeetGroup) {
    const { details } = this.#main;
    details.value = { ...details.value, group };
  }
}
