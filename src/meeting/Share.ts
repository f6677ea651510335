import { computed } from '@preact/signals';
import { httpMeetingSharePainting, httpMeetingShareViewersEditAnnotation } from '../api/participants';
import { onAbort, whileTrue } from '../core/abortSignals';
import { clock } from '../core/clock';
import { type InTurn, queue } from '../core/queue';
import type { Outcome } from '../media/OwnMedia';
import { type ShareStatus, ShareType } from '../media/protocol';
import { sources } from '../media/sources';
import { RECONNECT_TIMEOUT_MS } from '../media/waitFor';
import type { Meeting } from './Meeting';
import { reload } from './reload';
import { withRetry } from './retry';
import { shareAuthority } from './rules/share';

/** The member list may lack the user's new share for this time, until the push message about its start arrives. */
const UNLISTED_TIMEOUT_MS = 5000;

/** `localWindows`: the user shares images, such as the whiteboard. */
export type MVMeetingShareState = 'none' | 'remote' | 'localScreenSharing' | 'localWindows';

const isScreen = (appData: object) =>
  (appData as { mediaStatus: ShareStatus }).mediaStatus.share_type === ShareType.screen;

/** The screen and whiteboard shares of the meeting, and the drawings on them. */
export class Share {
  /** Drawings that are being sent, by the member who gets them. */
  readonly #drawings = new Map<string, InTurn>();
  readonly #others = computed(() =>
    this.meeting.members.sharingMembers.value.filter((member) => !member.isSelf),
  );
  readonly shareState = computed((): MVMeetingShareState => {
    const own = this.meeting.roomClient.engine.own.cscreen.value;
    if (own) return isScreen(own.appData) ? 'localScreenSharing' : 'localWindows';
    return this.#others.value.length ? 'remote' : 'none';
  });
  /**
   * Whether other members may see the pages of this application, because the user shares the screen or a window. A shared
   * browser tab is never that of the application.
   */
  readonly showsApplication = computed(
    () =>
      this.shareState.value === 'localScreenSharing' &&
      this.#own.cscreen.value?.track.value.getSettings().displaySurface !== 'browser',
  );
  /** Whether the user wants to share. The share may still be starting. */
  readonly isWanted = computed(() => this.#own.wanted.screen.value);
  /**
   * The other member whose share is on screen. If several are listed, some of them have lost their connection: the
   * service lists a member for two minutes after their application was killed. Only one may share at a time unless the
   * meeting allows more, so the latest share is the one that runs.
   */
  readonly sharePeer = computed(() => {
    if (this.shareState.value !== 'remote') return undefined;
    const others = this.#others.value;
    const present = others.filter(({ memid }) => this.meeting.roomClient.getMember(memid).present.value);
    const candidates = present.length ? present : others;
    return candidates[this.#isExclusive ? candidates.length - 1 : 0];
  });

  constructor(private readonly meeting: Meeting) {}

  get #own() {
    return this.meeting.roomClient.engine.own;
  }

  /** Whether a new share ends the previous one. */
  get #isExclusive() {
    return !!this.meeting.settings.value.share_priviledge_type;
  }

  /** Whether the user may share now. */
  get authority() {
    return shareAuthority({
      priviledge: this.meeting.settings.value.share_priviledge_type,
      isHost: this.meeting.selfMember.isHost,
      isOtherSharing: this.#others.value.length > 0,
    });
  }

  /**
   * Shares the screen, and returns whether that succeeded. `confirm` asks the user whether to end another member's
   * share.
   */
  startScreenSharing = (confirm: () => Promise<boolean>) =>
    this.#start(() => this.#own.startShareScreen(), confirm);
  /** Shares the images that `capture` returns, such as those of the whiteboard. After an outage, it is called again. */
  startImageSharing = (confirm: () => Promise<boolean>, capture: () => Promise<MediaStreamTrack>) =>
    this.#start(() => this.#own.startShareImage(capture), confirm);

  async stopSharing(): Promise<void> {
    await this.#own.stopShare();
  }

  /** Reports the end of the user's share if the service still lists it, for example because the media room was lost. */
  reportMissedEnd() {
    const isStillListed = this.meeting.selfMember.share_status !== 0 && !this.isWanted.value;
    if (isStillListed) void this.#own.retractAnnouncement(sources.screen);
  }

  /** The client sends the user's share, but the service doesn't list it, so other members don't see it. */
  readonly #isUnlisted = computed(
    () =>
      this.#own.cscreen.value !== undefined &&
      this.meeting.selfMember.share_status === 0 &&
      this.meeting.roomClient.engine.connectionState.value === 'connected',
  );

  /**
   * Ends the user's share if the service doesn't list it for some time. Example: another member took over and stopped,
   * and both push messages were lost.
   */
  followListing(abortSignal: AbortSignal) {
    const check = async (whileUnlisted: AbortSignal) => {
      if (!(await clock.sleep(UNLISTED_TIMEOUT_MS, whileUnlisted))) return;
      await reload(this.meeting, 'mem_seq');
      if (!whileUnlisted.aborted) this.endByOthers();
    };
    onAbort(
      abortSignal,
      whileTrue(this.#isUnlisted, (whileUnlisted) => void check(whileUnlisted)),
    );
  }

  /** Another member has ended the user's share. */
  endByOthers() {
    if (!this.isWanted.value) return;
    void this.stopSharing();
    this.meeting.tell('共享已结束');
  }

  /** Ends the user's share if another member has started a later one, unless several may share at a time. */
  yieldToLaterShare() {
    const { share_status, shareNumber } = this.meeting.selfMember;
    // the service may already list the user's share as ended
    const isOn = share_status !== 0 || this.#own.cscreen.peek() !== undefined;
    const isTaken = isOn && this.#others.value.some((other) => other.shareNumber > shareNumber);
    if (isTaken && this.#isExclusive) this.endByOthers();
  }

  /** Allows or forbids viewers to draw on the user's share. */
  viewersEditAnnotation = (isAllowed: boolean) =>
    httpMeetingShareViewersEditAnnotation({ ...this.meeting.actor, isAllowed });

  /**
   * Sends a drawing to the member who shares, or to its author. It is retried during an outage, and later drawings wait
   * for it. Resolves to `undefined` if `abortSignal` ends first.
   */
  spectatorEditorAnnotation(data: string, target_memid: string, abortSignal = this.meeting.signal) {
    const send = () => httpMeetingSharePainting({ ...this.meeting.actor, target_memid, data });
    return this.#queueFor(target_memid)(() => withRetry(abortSignal, RECONNECT_TIMEOUT_MS, send));
  }

  /** Resolves once no drawing for this member is queued. */
  whenDrawingsSent = (memid: string) => this.#queueFor(memid)(async () => {});

  #queueFor(memid: string): InTurn {
    const inTurn = this.#drawings.get(memid) ?? queue();
    this.#drawings.set(memid, inTurn);
    return inTurn;
  }

  async #start(start: () => Promise<Outcome>, confirm: () => Promise<boolean>): Promise<boolean> {
    const { authority } = this;
    if (authority === 'occupied') this.meeting.tell('当前会议正在共享中，无法再次发起共享', 'fail');
    if (authority !== 'start' && authority !== 'ask') return false;
    if (authority === 'ask' && !(await confirm())) return false;
    const { members, selfMember } = this.meeting;
    const { shareNumber } = selfMember;
    const outcome = await start();
    if (!outcome.ok) this.meeting.tell(outcome.error, 'fail');
    const isOn = this.#own.cscreen.value !== undefined;
    // the push message has not arrived yet, but the order of shares decides which of them goes on
    if (isOn && selfMember.shareNumber === shareNumber)
      members.update([{ memid: selfMember.memid, share_status: 1 }]);
    return isOn;
  }
}
