import { batch, computed, type ReadonlySignal, signal, untracked } from '@preact/signals';
import type { MemberDataModel } from '../api/records/member';
import { userDefault } from '../core/UserDefault';
import { Member } from './Member';
import { galleryMembers } from './rules/gallery';
import { mainVideoMemid, nextSpeaker } from './rules/mainView';
import { memberOrder, withMoved } from './rules/order';

/** For each field on which lists depend, how often it has changed on any member. */
const changeCounters = () => ({
  role: signal(0),
  is_handsup: signal(0),
  is_spotlight: signal(0),
  share_status: signal(0),
  video_status: signal(0),
  group_uuid: signal(0),
  isTop: signal(0),
});
type ListedField = keyof ReturnType<typeof changeCounters>;

const memidOf = ({ memid }: Member) => memid;

/** A computed list that stays the same array as long as it has the same members in the same order. */
function stableList(compute: () => readonly Member[]): ReadonlySignal<readonly Member[]> {
  let list: readonly Member[] = [];
  return computed(() => {
    const next = compute();
    if (next.length !== list.length || next.some((member, index) => member !== list[index])) list = next;
    return list;
  });
}

/** The members of the current room, their order, and the member in the main view. */
export class Members {
  /** The user. This member exists before the member list is loaded. */
  readonly selfMember: Member;

  /** In order of arrival, or in the order to which the user has dragged them. */
  readonly #members = signal<readonly Member[]>([]);
  readonly #changes = changeCounters();
  readonly #byMemid = computed(() => new Map(this.#members.value.map((member) => [member.memid, member])));
  readonly #customOrder = signal(false);
  readonly #lockedMemid = signal<string>();
  readonly #activeSpeakerId = signal<string>();
  readonly #otherSpeakerId = signal<string>();
  readonly #spotlightedSpeaker = signal<string>();
  readonly #speaking = signal<readonly string[]>([]);

  /** All members, in the order of the gallery. */
  readonly memberList = stableList(() =>
    this.find(['isTop', 'role', 'is_spotlight'], memberOrder, {
      customOrder: this.#customOrder.value,
      lockedMemid: this.#lockedMemid.value,
    }),
  );
  readonly hostMember = computed(() =>
    this.find(['role'], (members) => members.find(({ isHost }) => isHost)),
  );
  readonly coHostList = this.#membersWhere('role', ({ isCoHost }) => isCoHost);
  readonly handsUpMembers = this.#membersWhere('is_handsup', ({ isHandUp }) => isHandUp);
  readonly spotlightList = this.#membersWhere(
    'is_spotlight',
    (member) => member.is_spotlight === 1,
    'spotlight_seq',
  );
  /** The members who are sharing, the earliest first. */
  readonly sharingMembers = this.#membersWhere(
    'share_status',
    (member) => member.share_status !== 0,
    'shareNumber',
  );
  readonly anyCameraOpen = computed(() =>
    this.find(['video_status'], (members) => members.some(({ isCameraOpen }) => isCameraOpen)),
  );

  /** The members who have a tile in the gallery. */
  readonly showMemberArr = stableList(() =>
    this.find(
      ['video_status'],
      galleryMembers,
      {
        showMineView: userDefault.showMineView.value,
        showNoVideoMember: userDefault.showNoVideoMember.value,
      },
      this.memberList.value,
    ),
  );

  /** The member on whom the user has locked the main view. */
  readonly lockedMemid = computed(() => this.#lockedMemid.value);
  /** The current speakers, the loudest first. */
  readonly speaking = computed(() => this.#speaking.value);
  readonly activeSpeakerId = computed(() => this.#activeSpeakerId.value);
  readonly #otherWithCamera = computed(() =>
    this.find(['video_status'], (members) =>
      members.find(({ isSelf, isCameraOpen }) => !isSelf && isCameraOpen),
    ),
  );
  readonly #mainVideoMemid = computed(() =>
    mainVideoMemid({
      lockedMemid: this.#lockedMemid.value,
      spotlighted: this.spotlightList.value.map(memidOf),
      spotlightedSpeaker: this.#spotlightedSpeaker.value,
      activeSpeakerId: this.#activeSpeakerId.value,
      otherSpeakerId: this.#otherSpeakerId.value,
      otherWithCamera: this.#otherWithCamera.value?.memid,
    }),
  );
  readonly mainMember = computed(() => this.getMemberModel(this.#mainVideoMemid.value) ?? this.selfMember);

  constructor(self: MemberDataModel) {
    this.selfMember = new Member(self, true);
    this.#members.value = [this.selfMember];
  }

  getMemberModel(memid: string | undefined): Member | undefined {
    return memid === undefined ? undefined : this.#byMemid.value.get(memid);
  }

  /** Adds or updates members. Returns the new ones, including those whom only the SFU had announced. */
  add(records: readonly MemberDataModel[]): Member[] {
    const known = records.map(({ memid }) => this.getMemberModel(memid)).filter((one) => one?.isKnown);
    const added = this.#upsert(records);
    this.#members.value = [
      ...this.#members.value,
      ...added.filter(({ memid }) => !this.getMemberModel(memid)),
    ];
    return added.filter((member) => !known.includes(member));
  }

  remove(memids: readonly string[]) {
    this.#setMembers(this.#members.value.filter(({ memid }) => !memids.includes(memid)));
  }

  /**
   * Replaces all members. Those who are still listed keep their object, and the position to which the user has dragged
   * them.
   */
  reload(records: readonly MemberDataModel[]) {
    batch(() => {
      const listed = new Set(this.#upsert(records));
      const ordered = this.#customOrder.value
        ? this.#members.value.filter((member) => listed.has(member))
        : [];
      this.#setMembers([...new Set([...ordered, ...listed])]);
    });
  }

  /** Applies changed fields to known members. */
  update(changes: readonly (MemberDataModel & { isTop?: boolean })[]) {
    batch(() => {
      for (const change of changes) {
        this.getMemberModel(change.memid)?.update(change);
        for (const field of Object.keys(change) as ListedField[])
          if (this.#changes[field]) this.#changes[field].value++;
      }
    });
  }

  /** Notes that these members have started to share later than all others. */
  shareLast(memids: readonly string[]) {
    for (const memid of memids) {
      const member = this.getMemberModel(memid);
      if (!member?.share_status) continue;
      member.startsSharing();
      this.update([{ memid, share_status: member.share_status }]);
    }
  }

  /** Pins a member to the front of the gallery on this device, or unpins them. */
  setTop(isTop: boolean, memid: string) {
    this.update([{ memid, isTop }]);
  }

  /** Moves a member before the one that is now at `newIndex`. From then on, the gallery keeps the user's order. */
  dragMemberSort(memid: string, newIndex: number) {
    if (!this.getMemberModel(memid)) return;
    batch(() => {
      this.#members.value = withMoved(this.memberList.value, memid, newIndex);
      this.#customOrder.value = true;
    });
  }

  /** Locks the main view on one member on this device, or unlocks it. */
  localLockMeetingVideo(lock: boolean, memid?: string) {
    if (!lock) this.#lockedMemid.value = undefined;
    else if (this.getMemberModel(memid)) this.#lockedMemid.value = memid;
  }

  /** Applies the speakers that the media room reports, the loudest first. */
  changeSpeakActivity(speakers: readonly string[]) {
    batch(() => {
      this.#speaking.value = speakers;
      const mainView = this.#mainVideoMemid.value;
      const others = speakers.filter((memid) => memid !== this.selfMember.memid);
      const speaker = nextSpeaker(speakers, this.#activeSpeakerId.value, mainView);
      this.#activeSpeakerId.value = speaker;
      this.#otherSpeakerId.value = nextSpeaker(others, this.#otherSpeakerId.value, mainView);
      if (this.getMemberModel(speaker)?.is_spotlight) this.#spotlightedSpeaker.value = speaker;
    });
  }

  /**
   * Applies `rule` to the members. A computed value that calls this is computed again when `facts`, the list of members
   * or one of `fields` changes. That is much cheaper than a subscription to each of a thousand members.
   */
  find<T, Facts = undefined>(
    fields: readonly ListedField[],
    rule: (members: readonly Member[], facts: Facts) => T,
    facts = undefined as Facts,
    members?: readonly Member[],
  ): T {
    for (const field of fields) this.#changes[field].value;
    // a reload also replaces this array when the members are the same, because their records may have changed
    const all = this.#members.value;
    return untracked(() => rule(members ?? all, facts));
  }

  /** Updates or creates the members of these complete records. Returns each member once. */
  #upsert(records: readonly MemberDataModel[]): Member[] {
    const known = new Map([[this.selfMember.memid, this.selfMember]]);
    const members = new Set<Member>();
    for (const record of records) {
      const { memid } = record;
      if (!memid) continue;
      const existing = known.get(memid) ?? this.getMemberModel(memid);
      existing?.set(record);
      const member = existing ?? new Member(record);
      known.set(memid, member);
      members.add(member);
    }
    return [...members];
  }

  /** The members who meet a condition that depends on one field. */
  #membersWhere(
    field: ListedField,
    condition: (member: Member) => boolean,
    order?: 'spotlight_seq' | 'shareNumber',
  ) {
    return stableList(() =>
      this.find([field], (members) => {
        const matching = members.filter(condition);
        return order ? matching.sort((one, other) => one[order] - other[order]) : matching;
      }),
    );
  }

  /** Replaces the list. The user stays in it even if the service doesn't list them. */
  #setMembers(members: readonly Member[]) {
    batch(() => {
      this.#members.value = members.includes(this.selfMember) ? members : [...members, this.selfMember];
      for (const choice of [this.#lockedMemid, this.#activeSpeakerId, this.#otherSpeakerId]) {
        if (!this.getMemberModel(choice.value)) choice.value = undefined;
      }
    });
  }
}
