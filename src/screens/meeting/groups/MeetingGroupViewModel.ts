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

const NAME = { maxL: 15, confirm: '确认' };

/** The groups of a meeting with their members, and what one may do with them. */
export class MeetingGroupViewModel {
  /** 0 shows the groups, 1 who belongs to none. */
  readonly switchIndex = signal(0);
  readonly searchText = signal('');
  readonly isHost = computed(() => this.meeting.selfMember.isHost);
  readonly groupState = computed(() => this.meeting.groups.groupState.value);
  /** Groups talk now; whoever is still in one after that returns by and by. */
  readonly isDiscussing = computed(() => this.meeting.groups.group.value.state === GroupState.running);
  /** What can be done about all groups, or about the own one. */
  readonly bar = computed(() => {
    const isInside = this.groupState.value === 'groupIn';
    if (this.isDiscussing.value) return this.isHost.value ? 'running' : isInside && 'inside';
    return this.isHost.value && !isInside && 'before';
  });
  /** Members may choose their group themselves. */
  readonly mayChoose = computed(() => this.meeting.settings.value.is_allow_group_select === 1);
  /** When the discussion has begun, in seconds since 1970. */
  readonly startTime = computed(() => this.meeting.groups.group.value.start_time);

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
  /** Everybody under the names of their groups. */
  readonly everybody = computed((): readonly Section<Member>[] => [
    ...this.groups.value.map(({ key, title, items }) => ({ key, title, items })),
    { title: '未分配', items: this.unassignedMembers.value },
  ]);
  readonly switchItems = computed(() => {
    const everybody = this.meeting.groups.everybody.value.length;
    return [
      `讨论组(${this.groups.value.length})`,
      `未分配(${this.unassignedMembers.value.length}/${everybody})`,
    ];
  });

  /** Questions to the host go with that role. */
  #whileHost?: AbortSignal;

  constructor(
    readonly meeting: Meeting,
    private readonly page: Pick<Page, 'close' | 'signal'>,
  ) {
    const stop = whileTrue(this.isHost, (meanwhile) => {
      this.#whileHost = meanwhile;
    });
    onAbort(page.signal, stop);
  }

  changeSwitchIndex = (index: number) => {
    this.switchIndex.value = index;
  };

  /** What may be done with a member; while groups talk, that is to move them. */
  openMember = (member: Member) => {
    if (this.groupState.value !== 'unStart') void navigation.open('/MoveGroupMember', { member });
    else void navigation.open('/MeetingMemberHandle', { type: 'group', model: member, opener: this.page });
  };

  #actionFor(one: GroupMembers): Section<Member>['action'] {
    const { group } = one;
    const isHost = this.isHost.value;
    if (this.groupState.value === 'unStart')
      return isHost
        ? { title: '更多', run: () => this.#showMore(one) }
        : { title: '全部置顶', run: () => this.#pin(one) };
    const isThere = group.uuid === this.meeting.uuid;
    return isHost && !isThere && this.isDiscussing.value
      ? { title: '加入讨论组', run: () => this.#join(group) }
      : undefined;
  }

  #ask = (question: Question) => showAlert(question, this.#whileHost);

  /** Asks the service for something and tells how it went. */
  async #send(request: Promise<Outcome<unknown>>, done?: string): Promise<boolean> {
    const outcome = await whileBusy(request);
    if (!outcome.ok) showFailure(outcome.error);
    else if (done) void showNotice(done, 'complete');
    return outcome.ok;
  }

  startGroupMeet = async () => {
    const question = { title: '开始讨论', content: '即将开始分组讨论', confirm: '开始', cancel: '取消' };
    if (await this.#ask(question)) await this.#send(this.meeting.groups.startMeetingGroup(), '已开始讨论');
  };

  stopGroupMeet = async () => {
    const question = { title: '结束讨论', content: '将结束所有的讨论组', confirm: '结束', cancel: '取消' };
    if (!(await this.#ask(question))) return;
    const isInside = this.groupState.value === 'groupIn';
    const hasEnded = await this.#send(
      this.meeting.groups.endMeetingGroup(),
      isInside ? undefined : '已结束讨论',
    );
    if (hasEnded && isInside) await this.clickedExitGroup();
  };

  clickedExitGroup = async () => {
    const question = {
      title: '离开讨论组',
      content: '离开后，将返回主会场',
      confirm: '离开',
      cancel: '暂不',
    };
    if (await this.#ask(question)) await this.#send(this.meeting.groups.leaveGroup());
  };

  async #join(group: MeetGroupInfo) {
    const { groups, meetingInfo } = this.meeting;
    const place = groups.isMainMeeting.value ? '主会场' : (meetingInfo.value.theme ?? '讨论组');
    const content = `加入后，将离开${place}\n前往 ${group.name}`;
    if (await this.#ask({ title: '加入讨论组', content, confirm: '加入', cancel: '稍后' }))
      await this.#send(groups.joinGroup(group));
  }

  clickedCreateGroup = async () => {
    const question = { ...NAME, title: '新建分组', content: '请输入分组名称', hintText: '分组名称' };
    const add = (name: string) => this.#send(this.meeting.groups.addMeetingGroup(name), '新建成功');
    await askForText(question, add, this.#whileHost);
  };

  #showMore(one: GroupMembers) {
    const actions = [
      { title: '全部置顶', run: () => this.#pin(one) },
      { title: '添加成员', run: () => this.#addMembers(one.group) },
      { title: '改名', run: () => this.#rename(one.group) },
      { title: '删除', run: () => this.#delete(one.group) },
    ];
    void showActionSheet('选择操作', actions, this.#whileHost);
  }

  #pin({ members }: GroupMembers) {
    this.meeting.members.update(members.map(({ memid }) => ({ memid, isTop: true })));
    void showNotice('已置顶', 'complete');
  }

  async #addMembers({ uuid }: MeetGroupInfo) {
    const { groups } = this.meeting;
    const chosen = (await navigation.open('/GroupSelectMember')) ?? [];
    /** Some may have gone since. */
    const still = chosen.filter((member) => groups.split.value.unassigned.includes(member));
    const memids = still.map(({ memid }) => memid);
    if (memids.length) await this.#send(groups.moveMeetingGroupMembers(memids, { to: uuid }), '添加成功');
  }

  async #rename({ name, uuid = '' }: MeetGroupInfo) {
    const content = `修改分组‘${name}’\n在本场会议中的名称`;
    const question = { ...NAME, title: '改名', content, hintText: '新的名称' };
    const change = (text: string) =>
      this.#send(this.meeting.groups.changeMeetingGroupName(text, uuid), '修改成功');
    await askForText(question, change, this.#whileHost);
  }

  async #delete({ name, uuid = '' }: MeetGroupInfo) {
    const content = `删除后，‘${name}’的成员将成为未分配成员`;
    if (await this.#ask({ title: '删除分组', content, confirm: '删除', cancel: '取消' }))
      await this.#send(this.meeting.groups.deleteMeetingGroup(uuid), '删除成功');
  }
}
