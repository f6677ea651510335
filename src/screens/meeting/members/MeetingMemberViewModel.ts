import { computed, effect, signal } from '@preact/signals';
import { onAbort } from '../../../core/abortSignals';
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { navigation, type Page } from '../../../core/navigation';
import type { Invitee } from '../../../meeting/Invitations';
import type { Meeting } from '../../../meeting/Meeting';
import { Member } from '../../../meeting/Member';
import { dropIndex } from '../../../meeting/rules/order';
import type { Key, Section } from '../../../ui/lists/sections';
import { showAlert } from '../../../ui/overlays/alerts';
import { bottomBar } from './bottomBar';
import type { HandleMemberType } from './memberItems';
import { seenMembers } from './seenMembers';
import { WaitingRows } from './WaitingRows';

/** An entry of the list: a member in the meeting or the waiting room, or a phone number that is called. */
export type ListEntry = Member | Invitee;

export const keyOf = (one: ListEntry): Key => (one instanceof Member ? one.memid : one.usertel);

const withCount = (section: Section<ListEntry>) => ({ ...section, count: `（${section.items.length}）` });

/** The list of members, and the actions for all of them. */
export class MeetingMemberViewModel {
  /** The selected tab: 0 for all members, 1 for raised hands. Only a host or co-host has tabs. */
  readonly switchIndex = signal(0);
  /** Kept while the list is open, so that a second search begins with it. */
  readonly searchText = signal('');

  readonly waitingRows: WaitingRows;
  readonly #seenWaiting: () => readonly Member[];

  readonly isLeading = computed(() => this.meeting.selfMember.isLeading);
  readonly title = computed(() =>
    this.isLeading.value ? '参会人' : `参会人(${this.meeting.members.memberList.value.length})`,
  );
  readonly switchTitleNames = computed(() => {
    const { memberList, handsUpMembers } = this.meeting.members;
    return [`互动（${memberList.value.length}）`, `举手（${handsUpMembers.value.length}）`];
  });
  readonly sections = computed(() => this.#sections());
  /** The members that the search finds. */
  readonly searchSections = computed(() => [{ items: this.meeting.members.memberList.value }]);
  readonly bottomBar = computed(() => {
    const { selfMember, groups, members } = this.meeting;
    return bottomBar({
      isHost: selfMember.isHost,
      isLeading: this.isLeading.value,
      isMainMeeting: groups.isMainMeeting.value,
      isHostHere: members.hostMember.value !== undefined,
      showsHands: this.switchIndex.value === 1,
    });
  });

  constructor(
    readonly meeting: Meeting,
    private readonly page: Page<'/MeetingMember'>,
  ) {
    this.#seenWaiting = seenMembers(meeting.waitingRoom.waitingMembers, page.signal);
    this.waitingRows = new WaitingRows(meeting, page.signal);
    this.changeSwitchIndex(page.args?.switchIndex ?? 0);
    const stop = effect(() => {
      if (!this.isLeading.value) this.changeSwitchIndex(0);
    });
    onAbort(page.signal, stop);
  }

  /** The section of the members in the meeting has a title only if there are other sections. */
  #sections(): Section<ListEntry>[] {
    const { members, invitations } = this.meeting;
    const inside = { key: 'inside', items: members.memberList.value, onMove: this.changeIndex };
    const invited = {
      title: '电话入会',
      action: { title: '全部再次呼叫', run: () => invitations.recallAll5GVoLTEMember() },
      items: invitations.invitedPhoneMembers.value,
    };
    const waiting = {
      title: '等待室',
      action: { title: '全部准入', run: this.allowWaitRoomAllMember },
      items: this.isLeading.value ? this.waitingRows.members.value : [],
    };
    const extraSections = [invited, waiting].filter(({ items }) => items.length);
    return extraSections.length
      ? [...extraSections, { title: '会议中', ...inside }].map(withCount)
      : [inside];
  }

  changeSwitchIndex = (index: number) => {
    this.switchIndex.value = index;
  };

  /** Handles a dragged row. `before` is the row that follows it at its new place, or `undefined` at the end. */
  changeIndex = (row: Key, before: Key | undefined) => {
    const { members } = this.meeting;
    const index = dropIndex(members.memberList.value, row as string, before as string | undefined);
    if (index !== undefined) members.dragMemberSort(row as string, index);
  };

  open = (type: HandleMemberType, member: Member, opener: Pick<Page, 'close'> = this.page) =>
    void navigation.open('/MeetingMemberHandle', { type, model: member, opener });

  allowWaitRoomAllMember = ignoreWhileBusy(async () => {
    const seen = this.#seenWaiting();
    if (seen.length) await this.meeting.operations.agreeAllWaitingRoom(seen);
  });
  allMemberHandDown = ignoreWhileBusy(() => this.meeting.operations.allMemberHandleDown());

  recallInvitMember = ({ username, usertel }: Invitee) =>
    void this.meeting.invitations.invite5GVolte([{ username, usertel }]);
  deleteInvitMember = ({ usertel }: Invitee) => this.meeting.invitations.delete5GVoLTEMember(usertel);

  async setupAllMute(mute: boolean) {
    const title = mute ? '全体静音' : '解除全体静音';
    const content = `所有及新加入的参会人都会被${mute ? '静音' : '解除静音'}`;
    const question = { title, content, confirm: title, cancel: '取消' };
    if (await showAlert(question, this.page.signal)) await this.meeting.operations.setupAllMute(mute);
  }
}
