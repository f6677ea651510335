/*
 * Holds the state behind the group page and carries out what the user may do there. Computed
 * signals derive sections, counts and the kind of bottom bar from the meeting's groups, settings
 * and own member, so nothing has to be refreshed by hand after a request. Most actions follow one
 * path: ask through a dialog, send the request behind the busy display, then show a notice or the
 * error. Dialogs get a signal tied to the user's role as host, and the watch on that role ends
 * with the page.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { Outcome } from '../../../api/operation';
import { GroupState, type MeetGroupInfo } from '../../../api/records/meeting';
import { onAbort, whileTrue } from '../../../core/abortSignals';
import { navigation, type Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
import type { GroupMembers } from '../../../meeting/rules/groups';
import type { Section } from '../../../ui/lists/sections';
import { showActionSheet } from '../../../ui/overlays/actionSheet';
import { type Question, showAlert } from '../../../ui/overlays/alerts';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { askForText } from '../../../ui/overlays/textAlert';
import { showFailure } from '../../request';

/**
 * Shared by the dialogs for creating and renaming a group, so both pass the same length limit.
 */
const NAME_FIELD = { maxL: 15, confirm: '确认' };

/** The groups of a meeting with their members, and what the user may do with them. */
export class MeetingGroupViewModel {
  /** 0 shows the groups, 1 the members without a group. */
  readonly switchIndex = signal(0);
  readonly searchText = signal('');
  readonly isHost = computed(() => this.meeting.selfMember.isHost);
  readonly groupState = computed(() => this.meeting.groups.groupState.value);
  /** Whether the groups run. After their end, members may still be in a group for up to a minute. */
  readonly isDiscussing = computed(() => this.meeting.groups.group.value.state === GroupState.running);
  /** Which bottom bar is shown. */
  readonly bar = computed(() => {
    // Examples: a host sees 'running' during the discussion, inside a group or not. A member sees
    // 'inside' once the state is 'groupIn'. Without a discussion a host outside the groups sees
    // 'before'. Everything else gives false, which means no bar.
    const isInside = this.groupState.value === 'groupIn';
    if (this.isDiscussing.value) return this.isHost.value ? 'running' : isInside && 'inside';
    return this.isHost.value && !isInside && 'before';
  });
  /** Whether members may choose their group. */
  readonly mayChoose = computed(() => this.meeting.settings.value.is_allow_group_select === 1);
  /** When the groups were started, in seconds since 1970. */
  readonly startTime = computed(() => this.meeting.groups.group.value.start_time);

  /**
   * Sections for the list, one per group, with the member count beside the name and an action that
   * depends on role and state. Because `#actionFor` reads signals inside this computation, the
   * actions change along with them.
   */
  readonly groups: ReadonlySignal<readonly Section<Member>[]> = computed(() =>
    this.meeting.groups.split.value.groups.map((one) => ({
      key: one.group.uuid,
      title: one.group.name,
      count: `(${one.members.length})`,
      action: this.#actionFor(one),
      items: one.members,
    })),
  );
  readonly unassignedMembers = computed(() => this.meeting.groups.split.value.unassigned);
  /** All members, in one section for each group. */
  readonly everybody = computed((): readonly Section<Member>[] => [
    ...this.groups.value.map(({ key, title, items }) => ({ key, title, items })),
    { title: '未分配', items: this.unassignedMembers.value },
  ]);
  /**
   * With 3 groups, 2 members without a group and 8 people altogether the labels are '讨论组(3)' and
   * '未分配(2/8)'.
   */
  readonly switchItems = computed(() => {
    const everybody = this.meeting.groups.everybody.value.length;
    return [
      `讨论组(${this.groups.value.length})`,
      `未分配(${this.unassignedMembers.value.length}/${everybody})`,
    ];
  });

  /** Aborted when the user isn't host any more, to close the host's dialogs. */
  #whileHost?: AbortSignal;

  /**
   * The computed fields above read `this.meeting` when they are evaluated, not when they are
   * declared, so they can stand before this constructor.
   */
  constructor(
    readonly meeting: Meeting,
    private readonly page: Pick<Page, 'close' | 'signal'>,
  ) {
    // Each time the user becomes host a new signal is stored, and dialogs opened from then on are
    // bound to it.
    const stop = whileTrue(this.isHost, (abortSignal) => {
      this.#whileHost = abortSignal;
    });
    // Ends the watch on `isHost` with the page; otherwise the meeting's signals would keep this
    // model subscribed.
    onAbort(page.signal, stop);
  }

  changeSwitchIndex = (index: number) => {
    this.switchIndex.value = index;
  };

  /** Opens the actions for a member. While the groups run, the member can only be moved. */
  openMember = (member: Member) => {
    if (this.groupState.value !== 'unStart') void navigation.open('/MoveGroupMember', { member });
    else void navigation.open('/MeetingMemberHandle', { type: 'group', model: member, opener: this.page });
  };

  /**
   * Picks the action in a group's header. Before the start, the host gets the menu and others can
   * pin the group's members. During the discussion, the host can join any group except the one
   * they are in. After it has ended, while `groupState` isn't back at 'unStart', there is no
   * action.
   */
  #actionFor(one: GroupMembers): Section<Member>['action'] {
    const { group } = one;
    const isHost = this.isHost.value;
    if (this.groupState.value === 'unStart')
      return isHost
        ? { title: '更多', run: () => this.#showMore(one) }
        : { title: '全部置顶', run: () => this.#pin(one) };
    // Inside a group, the running meeting has that group's uuid, so this finds the room the user
    // is already in.
    const isCurrentRoom = group.uuid === this.meeting.uuid;
    return isHost && !isCurrentRoom && this.isDiscussing.value
      ? { title: '加入讨论组', run: () => this.#join(group) }
      : undefined;
  }

  #confirm = (question: Question) => showAlert(question, this.#whileHost);

  /** Waits for a response and shows a notice: `done` or the error. Returns whether the request succeeded. */
  async #showResult(request: Promise<Outcome<unknown>>, done?: string): Promise<boolean> {
    // Callers that pass no `done` succeed silently, while a failure is shown in either case.
    const outcome = await whileBusy(request);
    if (!outcome.ok) showFailure(outcome.error);
    else if (done) void showNotice(done, 'complete');
    return outcome.ok;
  }

  startGroupMeet = async () => {
    const question = { title: '开始讨论', content: '即将开始分组讨论', confirm: '开始', cancel: '取消' };
    if (await this.#confirm(question))
      await this.#showResult(this.meeting.groups.startMeetingGroup(), '已开始讨论');
  };

  stopGroupMeet = async () => {
    const question = { title: '结束讨论', content: '将结束所有的讨论组', confirm: '结束', cancel: '取消' };
    if (!(await this.#confirm(question))) return;
    // Read before the request, because ending the groups may change the state while the response
    // is awaited.
    const isInside = this.groupState.value === 'groupIn';
    const hasEnded = await this.#showResult(
      this.meeting.groups.endMeetingGroup(),
      isInside ? undefined : '已结束讨论',
    );
    // A host who is still inside a group is asked next whether to leave it. That question takes
    // the place of the success notice, and declining it leaves the host where they are.
    if (hasEnded && isInside) await this.clickedExitGroup();
  };

  clickedExitGroup = async () => {
    const question = {
      title: '离开讨论组',
      content: '离开后，将返回主会场',
      confirm: '离开',
      cancel: '暂不',
    };
    // Passes no success text, so a successful leave shows no notice.
    if (await this.#confirm(question)) await this.#showResult(this.meeting.groups.leaveGroup());
  };

  async #join(group: MeetGroupInfo) {
    const { groups, meetingInfo } = this.meeting;
    // Names the place being left. From the main meeting to group B the text says '主会场'; from a
    // group whose theme is A it says 'A', and a group without a theme is called '讨论组'.
    const place = groups.isMainMeeting.value ? '主会场' : (meetingInfo.value.theme ?? '讨论组');
    const content = `加入后，将离开${place}\n前往 ${group.name}`;
    if (await this.#confirm({ title: '加入讨论组', content, confirm: '加入', cancel: '稍后' }))
      await this.#showResult(groups.joinGroup(group));
  }

  clickedCreateGroup = async () => {
    const question = { ...NAME_FIELD, title: '新建分组', content: '请输入分组名称', hintText: '分组名称' };
    // Returns whether the request succeeded, so the text dialog learns the outcome of the name it
    // submitted.
    const add = (name: string) => this.#showResult(this.meeting.groups.addMeetingGroup(name), '新建成功');
    await askForText(question, add, this.#whileHost);
  };

  #showMore(one: GroupMembers) {
    const actions = [
      { title: '全部置顶', run: () => this.#pin(one) },
      { title: '添加成员', run: () => this.#addMembers(one.group) },
      { title: '改名', run: () => this.#rename(one.group) },
      { title: '删除', run: () => this.#delete(one.group) },
    ];
    // The menu is bound to the host signal like the dialogs it leads to, since three of its four
    // actions change the groups themselves.
    void showActionSheet('选择操作', actions, this.#whileHost);
  }

  /**
   * Marks all members of the group as top in one update. Unlike the other actions it awaits no
   * response, so the notice follows at once.
   */
  #pin({ members }: GroupMembers) {
    this.meeting.members.update(members.map(({ memid }) => ({ memid, isTop: true })));
    void showNotice('已置顶', 'complete');
  }

  async #addMembers({ uuid }: MeetGroupInfo) {
    const { groups } = this.meeting;
    // Closing the selection without a result gives undefined, which is treated as nobody chosen.
    const chosen = (await navigation.open('/GroupSelectMember')) ?? [];
    // some may have left or joined a group meanwhile
    const unassigned = chosen.filter((member) => groups.split.value.unassigned.includes(member));
    // The filter above compares `Member` objects by identity, so the selection page has to return
    // the meeting's own objects and not copies.
    const memids = unassigned.map(({ memid }) => memid);
    // If nobody is left after filtering, nothing is sent and no notice appears.
    if (memids.length)
      await this.#showResult(groups.moveMeetingGroupMembers(memids, { to: uuid }), '添加成功');
  }

  async #rename({ name, uuid = '' }: MeetGroupInfo) {
    const content = `修改分组‘${name}’\n在本场会议中的名称`;
    const question = { ...NAME_FIELD, title: '改名', content, hintText: '新的名称' };
    // The dialog supplies the new text, while `uuid` stays that of the group whose menu was
    // opened.
    const change = (text: string) =>
      this.#showResult(this.meeting.groups.changeMeetingGroupName(text, uuid), '修改成功');
    await askForText(question, change, this.#whileHost);
  }

  async #delete({ name, uuid = '' }: MeetGroupInfo) {
    const content = `删除后，‘${name}’的成员将成为未分配成员`;
    if (await this.#confirm({ title: '删除分组', content, confirm: '删除', cancel: '取消' }))
      await this.#showResult(this.meeting.groups.deleteMeetingGroup(uuid), '删除成功');
  }
}
