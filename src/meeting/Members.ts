import { batch, computed, signal } from '@preact/signals';
import { type MemberDataModel, Role } from '../api/records/member';
import { userDefault } from '../core/UserDefault';
import { Member } from './Member';
import { galleryMembers } from './rules/gallery';
import { mainVideoMemid, nextSpeaker } from './rules/mainView';
import { memberOrder, moved } from './rules/order';

const memidOf = ({ memid }: Member) => memid;

/** Who is in the meeting, in which order, and who is in the main view. */
export class Members {
  /** The person at this device; here from the start, also before the others are known. */
  readonly selfMember: Member;

  /** In the order in which they came, or to which the person dragged them. */
  readonly #seats = signal<readonly Member[]>([]);
  readonly #byMemid = computed(() => new Map(this.#seats.value.map((member) => [member.memid, member])));
  readonly #customOrder = signal(false);
  readonly #lockedMemid = signal<string>();
  readonly #activeSpeakerId = signal<string>();
  readonly #spotlightedSpeaker = signal<string>();
  readonly #speaking = signal<readonly string[]>([]);

  /** Everybody in the meeting, in the order of the gallery. */
  readonly memberList = computed(() =>
    memberOrder(this.#seats.value, {
      customOrder: this.#customOrder.value,
      lockedMemid: this.#lockedMemid.value,
    }),
  );
  readonly hostMember = computed(() => this.#seats.value.find(({ role }) => role === Role.host));
  readonly coHostList = computed(() => this.#seats.value.filter(({ role }) => role === Role.coHost));
  readonly handsUpMembers = computed(() => this.memberList.value.filter((member) => member.is_handsup));
  readonly spotlightList = computed(() =>
    this.#seats.value
      .filter((member) => member.is_spotlight)
      .sort((one, other) => one.spotlight_seq - other.spotlight_seq),
  );
  readonly topMemberIds = computed(() => this.#seats.value.filter(({ isTop }) => isTop).map(memidOf));
  readonly anyCameraOpen = computed(() => this.#seats.value.some((member) => member.video_status === 1));

  /** Who has a tile in the gallery. */
  readonly showMemberArr = computed(() =>
    galleryMembers(this.memberList.value, {
      showMineView: userDefault.showMineView.value !== '0',
      showNoVideoMember: userDefault.showNoVideoMember.value !== '0',
    }),
  );

  /** The member to whom the main view is locked on this device. */
  readonly lockedMemid = computed(() => this.#lockedMemid.value);
  /** Who speaks now, the loudest first. */
  readonly speaking = computed(() => this.#speaking.value);
  readonly activeSpeakerId = computed(() => this.#activeSpeakerId.value);
  readonly #mainVideoMemid = computed(() =>
    mainVideoMemid({
      lockedMemid: this.#lockedMemid.value,
      spotlighted: this.spotlightList.value.map(memidOf),
      spotlightedSpeaker: this.#spotlightedSpeaker.value,
      activeSpeakerId: this.#activeSpeakerId.value,
    }),
  );
  readonly mainMember = computed(() => this.getMemberModel(this.#mainVideoMemid.value) ?? this.selfMember);

  constructor(self: MemberDataModel) {
    this.selfMember = new Member(self, true);
  }

  getMemberModel(memid: string | undefined): Member | undefined {
    return memid === undefined ? undefined : this.#byMemid.value.get(memid);
  }

  /** Takes in who came, and answers who was not here before. */
  add(records: readonly MemberDataModel[]): Member[] {
    const joined = this.#recognise(records).filter(({ memid }) => !this.getMemberModel(memid));
    if (joined.length) this.#seats.value = [...this.#seats.value, ...joined];
    return joined;
  }

  remove(memids: readonly string[]) {
    this.#seat(this.#seats.value.filter(({ memid }) => !memids.includes(memid)));
  }

  /** Everybody anew. Who is still here keeps the same object, and a place to which the person dragged it. */
  reload(records: readonly MemberDataModel[]) {
    batch(() => {
      const here = this.#recognise(records);
      const kept = this.#customOrder.value ? this.#seats.value.filter((member) => here.includes(member)) : [];
      this.#seat([...kept, ...here.filter((member) => !kept.includes(member))]);
    });
  }

  /** Pins a member to the front of the gallery on this device, or lets it go. */
  setTop(isTop: boolean, memid: string) {
    const member = this.getMemberModel(memid);
    if (member) member.isTop = isTop;
  }

  /** Puts a member before the one that is now at `newIndex`; from then on the person's order holds. */
  dragMemberSort(memid: string, newIndex: number) {
    if (!this.getMemberModel(memid)) return;
    batch(() => {
      this.#seats.value = moved(this.memberList.value, memid, newIndex);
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
      const speaker = nextSpeaker(speakers, this.#activeSpeakerId.value, this.#mainVideoMemid.value);
      this.#activeSpeakerId.value = speaker;
      if (this.getMemberModel(speaker)?.is_spotlight) this.#spotlightedSpeaker.value = speaker;
    });
  }

  /** The members that the records tell of, each once, with what they tell. */
  #recognise(records: readonly MemberDataModel[]): Member[] {
    const members = new Map([[this.selfMember.memid, this.selfMember], ...this.#byMemid.value]);
    const recognised = new Set<Member>();
    for (const record of records) {
      if (!record.memid) continue;
      const member = members.get(record.memid) ?? new Member(record);
      member.update(record);
      members.set(record.memid, member);
      recognised.add(member);
    }
    return [...recognised];
  }

  #seat(members: readonly Member[]) {
    batch(() => {
      this.#seats.value = members;
      for (const choice of [this.#lockedMemid, this.#activeSpeakerId]) {
        if (!this.getMemberModel(choice.value)) choice.value = undefined;
      }
    });
  }
}
