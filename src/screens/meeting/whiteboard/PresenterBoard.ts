import { computed, signal } from '@preact/signals';
import { onAbort, whileTrue } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { mayStop, mayTakeOver } from '../share/gotoShare';
import { Artboard } from './Artboard';
import { authorsOf, openedBy } from './authorsOf';
import { BoardCapture } from './BoardCapture';
import { bgColors, keysOf, type ToolBgColor, ToolSetting } from './choices';

/** The page has answered a viewer by then. */
const ANSWER_MS = 1000;

/** The board that the person shares. Board and share end together. */
export class PresenterBoard extends Artboard {
  readonly bgColor: ToolSetting<ToolBgColor>;
  /** Nobody else sees it yet. */
  readonly isStarting = signal(true);
  readonly #isShared = computed(() => this.meeting.selfMember.share_status === 1);
  readonly #isAllowed = computed(() => this.meeting.selfMember.is_allow_whiteboard_change === 1);
  /** What the person has chosen, and whether the service still has to agree. */
  readonly #wish = signal(false);
  readonly #isAsking = signal(false);
  /** The latest answer to each viewer who has opened their board, and the viewers who wait for another one. */
  readonly #answers = new Map<string, Promise<void>>();
  readonly #waitingViewers = new Set<string>();
  readonly viewersCanEdit = computed(() => (this.#isAsking.value ? this.#wish : this.#isAllowed).value);

  constructor(
    meeting: Meeting,
    readonly opened: Page<'/ShareWhiteboardPage'>,
  ) {
    super(meeting, opened.signal);
    this.bgColor = new ToolSetting(keysOf(bgColors)[Number(opened.args)] ?? 'bg_color_white', (name) =>
      this.page.call('setBackgroundColor', bgColors[name].colour),
    );
    opened.onBack = () => {
      void this.endShare();
      return true;
    };
    onAbort(this.abortSignal, () => void meeting.share.stopSharing());
    this.page.events.on('failed', () => opened.close(), this.abortSignal);
    const film = new BoardCapture(this.page, this.abortSignal);
    film.events.on('begins', () => void this.#share(film));
    film.events.on('breaksOff', () => meeting.tell('共享已中断，请重新共享', 'fail'));
    /** The right ends with each share, also when the network has cut it off. */
    onAbort(
      this.abortSignal,
      whileTrue(this.#isShared, () => this.#wish.value && void this.#askForWish()),
    );
  }

  protected override handOver() {
    super.handOver();
    this.bgColor.handOver();
  }

  async #share(film: BoardCapture) {
    const capture = async (wanted: AbortSignal) => {
      onAbort(wanted, () => this.opened.close());
      return film.track();
    };
    const isShared = await this.meeting.share.startImageSharing(() => mayTakeOver(this.abortSignal), capture);
    this.isStarting.value = false;
    if (!isShared) this.opened.close();
  }

  async letViewersEdit(isAllowed: boolean) {
    this.#wish.value = isAllowed;
    this.#isAsking.value = true;
    if (!this.#isShared.value) return;
    const outcome = await this.#askForWish();
    if (outcome.ok) this.meeting.tell('操作成功', 'complete');
    else this.meeting.tell(outcome.error.msg, 'fail');
  }

  async #askForWish() {
    const wish = this.#wish.value;
    const { share, members, selfMember } = this.meeting;
    const outcome = await share.viewersEditAnnotation(wish);
    if (wish !== this.#wish.value) return outcome;
    // The service tells the viewers, and not surely who has asked.
    if (outcome.ok) members.update([{ memid: selfMember.memid, is_allow_whiteboard_change: Number(wish) }]);
    else this.#wish.value = this.#isAllowed.value;
    this.#isAsking.value = false;
    return outcome;
  }

  async endShare() {
    if (await mayStop(this.abortSignal)) this.opened.close();
  }

  protected override receive(text: string) {
    if (!this.#isAllowed.value) return;
    const viewer = openedBy(text);
    if (viewer === undefined) super.receive(text);
    else void this.#sendEarlierDrawings(viewer, text);
  }

  /**
   * The page answers a viewer who opens their board with everything that they have drawn. Each viewer gets one answer at a time,
   * otherwise they could make this device upload without end.
   */
  async #sendEarlierDrawings(viewer: string, text: string) {
    if (this.#waitingViewers.has(viewer)) return;
    this.#waitingViewers.add(viewer);
    await this.#answers.get(viewer);
    this.#waitingViewers.delete(viewer);
    if (this.abortSignal.aborted) return;
    super.receive(text);
    const answered = clock.sleep(ANSWER_MS, this.abortSignal);
    this.#answers.set(
      viewer,
      answered.then(() => this.meeting.share.areDrawingsSent(viewer)),
    );
  }

  protected relay(text: string) {
    const { share, selfMember } = this.meeting;
    for (const memid of authorsOf(text, selfMember.memid))
      void share.spectatorEditorAnnotation(text, memid, this.abortSignal);
  }

  protected picture = () => this.page.picture();
}
