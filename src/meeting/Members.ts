import { batch, computed, type ReadonlySignal, signal, untracked } from '@preact/signals';
import type { MemberDataModel } from '../api/records/member';
import { userDefault } from '../core/UserDefault';
import { Member } from './Member';
import { galleryMembers } from './rules/gallery';
import { mainVideoMemid, nextSpeaker } from './rules/mainView';
import { memberOrder, moved } from './rules/order';

/** How often a field has changed on any member, for those fields on which lists depend. */
const countChanges = () => ({
  role: signal(0),
  is_handsup: signal(0),
  is_spotlight: signal(0),
  share_status: signal(0),
  video_status: signal(0),
  group_uuid: signal(0),
  isTop: signal(0),
});
type Listed = keyof ReturnType<typeof countChanges>;

const memidOf = ({ memid }: Member) => memid;

/** A computed list that stays the same object as long as it holds the same members in the same order. */
function steady(compute: () => readonly Member[]): ReadonlySignal<readonly Member[]> {
  let list: readonly Member[] = [];
  return computed(() => {
    const next = compute();
    if (next.length !== list.length || next.some((member, index) => member !== list[index])) list = next;
    return list;
  });
}

/** Who is in the meeting, in which order, and who is in the main view. */
export class Members {
  /** The person at this device; here from the start, also before the others are known. */
  readonly selfMember: Member;

  /** In the order in which they came, or to which the person dragged them. */
  readonly #members = signal<readonly Member[]>([]);
  readonly #changes = countChanges();
  readonly #byMemid = computed(() => new Map(this.#members.value.map((member) => [member.memid, member])));
  readonly #customOrder = signal(false);
  readonly #lockedMemid = signal<string>();
  readonly #activeSpeakerId = signal<string>();
  readonly #otherSpeakerId = signal<string>();
  readonly #spotlightedSpeaker = signal<string>();
  readonly #speaking = signal<readonly string[]>([]);

  /** Everybody in the meeting, in the order of the gallery. */
  readonly memberList = steady(() =>
    this.find(['isTop', 'role', 'is_spotlight'], memberOrder, {
      customOrder: this.#customOrder.value,
      lockedMemid: this.#lockedMemid.value,
    }),
  );
  readonly hostMember = computed(() =>
    this.find(['role'], (members) => members.find(({ isHost }) => isHost)),
  );
  readonly coHostList = this.#those('role', ({ isCoHost }) => isCoHost);
  readonly handsUpMembers = this.#those('is_handsup', ({ isHandUp }) => isHandUp);
  readonly spotlightList = this.#those(
    'is_spotlight',
    (member) => member.is_spotlight === 1,
    'spotlight_seq',
  );
  /** Whoever shares, the earliest first. */
  readonly sharingMembers = this.#those('share_status', (member) => member.share_status !== 0, 'shareNumber');
  readonly anyCameraOpen = computed(() =>
    this.find(['video_status'], (members) => members.some(({ isCameraOpen }) => isCameraOpen)),
  );

  /** Who has a tile in the gallery. */
  readonly showMemberArr = steady(() =>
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

  /** The member to whom the main view is locked on this device. */
  readonly lockedMemid = computed(() => this.#lockedMemid.value);
  /** Who speaks now, the loudest first. */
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

  /** Takes in who came, and answers of whom nothing was known before but perhaps their number. */
  add(records: readonly MemberDataModel[]): Member[] {
    const known = records.map(({ memid }) => this.getMemberModel(memid)).filter((one) => one?.isKnown);
    const told = this.#upsert(records);
    this.#members.value = [
      ...this.#members.value,
      ...told.filter(({ memid }) => !this.getMemberModel(memid)),
    ];
    return told.filter((member) => !known.includes(member));
  }

  remove(memids: readonly string[]) {
    this.#setMembers(this.#members.value.filter(({ memid }) => !memids.includes(memid)));
  }

  /** Everybody anew. Who is still here keeps the same object, and a place to which the person dragged it. */
  reload(records: readonly MemberDataModel[]) {
    batch(() => {
      const here = new Set(this.#upsert(records));
      const kept = this.#customOrder.value ? this.#members.value.filter((member) => here.has(member)) : [];
      this.#setMembers([...new Set([...kept, ...here])]);
    });
  }

  /** Takes over what the records tell of members who are here. */
  update(changes: readonly (MemberDataModel & { isTop?: boolean })[]) {
    batch(() => {
      for (const change of changes) {
        this.getMemberModel(change.memid)?.update(change);
        for (const field of Object.keys(change) as Listed[])
          if (this.#changes[field]) this.#changes[field].value++;
      }
    });
  }

  /** Those of them who share have begun after all others. */
  shareLast(memids: readonly string[]) {
    for (const memid of memids) {
      const member = this.getMemberModel(memid);
      if (!member?.share_status) continue;
      member.startsSharing();
      this.update([{ memid, share_status: member.share_status }]);
    }
  }

  /** Pins a member to the front of the gallery on this device, or lets it go. */
  setTop(isTop: boolean, memid: string) {
    this.update([{ memid, isTop }]);
  }

  /** Puts a member before the one that is now at `newIndex`; from then on the person's order holds. */
  dragMemberSort(memid: string, newIndex: number) {
    if (!this.getMemberModel(memid)) return;
    batch(() => {
      this.#members.value = moved(this.memberList.value, memid, newIndex);
      this.#customOrder.value = true;
    });
  }

  /** Locks the main view on one member on this device, or releases it. */
  localLockMeetingVideo(lock: boolean, memid?: string) {
    if (!lock) this.#lockedMemid.value = undefined;
    else if (this.getMemberModel(memid)) this.#lockedMemid.value = memid;
  }

  /** The media room tells who speaks, the loudest first. */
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
   * What `rule` finds among the members. It follows its facts, who is here, and the changes of `fields`: far cheaper
   * than following them on each of a thousand members.
   */
  find<T, Facts = undefined>(
    fields: readonly Listed[],
    rule: (members: readonly Member[], facts: Facts) => T,
    facts = undefined as Facts,
    members?: readonly Member[],
  ): T {
    for (const field of fields) this.#changes[field].value;
    // Whole records come with new seats, also when the same people sit there.
    const here = this.#members.value;
    return untracked(() => rule(members ?? here, facts));
  }

  /** The members that these whole records tell of, each once. */
  #upsert(records: readonly MemberDataModel[]): Member[] {
    const recognised = new Map([[this.selfMember.memid, this.selfMember]]);
    const told = new Set<Member>();
    for (const record of records) {
      const { memid } = record;
      if (!memid) continue;
      const known = recognised.get(memid) ?? this.getMemberModel(memid);
      known?.set(record);
      const member = known ?? new Member(record);
      recognised.set(memid, member);
      told.add(member);
    }
    return [...told];
  }

  #those(field: Listed, condition: (member: Member) => boolean, order?: 'spotlight_seq' | 'shareNumber') {
    return steady(() =>
      this.find([field], (members) => {
        const those = members.filter(condition);
        return order ? those.sort((one, other) => one[order] - other[order]) : those;
      }),
    );
  }

  /** The person at this device has a seat in any case. */
  #setMembers(members: readonly Member[]) {
    batch(() => {
      this.#members.value = members.includes(this.selfMember) ? members : [...members, this.selfMember];
      for (const choice of [this.#lockedMemid, this.#activeSpeakerId, this.#otherSpeakerId]) {
        if (!this.getMemberModel(choice.value)) choice.value = undefined;
      }
    });
  }
}
