import { computed, signal } from '@preact/signals';
import { onAbort, whileTrue } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import type { Page } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import { showNotice } from '../../../ui/overlays/notice';
import { confirmStop, confirmTakeOver } from '../share/gotoShare';
import { Artboard } from './Artboard';
import { authorsOf, openedBy } from './authorsOf';
import { BoardCapture } from './BoardCapture';
import { bgColors, keysOf, type ToolBgColor, ToolSetting } from './choices';

/** After this time, the page has passed the earlier drawings of a viewer to `relay`. */
const RESPONSE_MS = 1000;

/** The whiteboard that the user shares. The board and the share end together. */
export class PresenterBoard extends Artboard {
  readonly bgColor: ToolSetting<ToolBgColor>;
  /** Whether the share hasn't started yet. */
  readonly isStarting = signal(true);
  readonly #isShared = computed(() => this.meeting.selfMember.share_status === 1);
  readonly #isAllowed = computed(() => this.meeting.selfMember.is_allow_whiteboard_change === 1);
  /** The user's choice whether viewers may draw. */
  readonly #mayViewersDraw = signal(false);
  /** Whether that choice still has to be sent, or the service hasn't responded yet. */
  readonly #isRequesting = signal(false);
  /** The latest answer to each viewer who has opened their board. Resolves when their earlier drawings were sent. */
  readonly #answers = new Map<string, Promise<void>>();
  /** The viewers who have reopened their board and wait for another answer. */
  readonly #waitingViewers = new Set<string>();
  readonly viewersCanEdit = computed(
    () => (this.#isRequesting.value ? this.#mayViewersDraw : this.#isAllowed).value,
  );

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
    const fail = () => {
      void showNotice('白板加载失败', 'fail');
      opened.close();
    };
    this.page.events.on('failed', fail, this.abortSignal);
    const boardCapture = new BoardCapture(this.page, this.abortSignal);
    boardCapture.events.on('started', () => void this.#share(boardCapture));
    boardCapture.events.on('interrupted', () => meeting.tell('共享已中断，请重新共享', 'fail'));
    // at the start of each share, also after a reconnect, viewers may not draw until the service has allowed it again
    onAbort(
      this.abortSignal,
      whileTrue(this.#isShared, () => this.#mayViewersDraw.value && void this.#requestDrawingRight()),
    );
  }

  protected override sendToPage() {
    super.sendToPage();
    this.bgColor.sendToPage();
  }

  async #share(boardCapture: BoardCapture) {
    const { share } = this.meeting;
    await share.startImageSharing(
      () => confirmTakeOver(this.abortSignal),
      async () => boardCapture.track(),
    );
    this.isStarting.value = false;
    // `isWanted` stays true during an outage, after which the share continues
    const isOver = computed(() => !share.isWanted.value);
    onAbort(
      this.abortSignal,
      whileTrue(isOver, () => this.opened.close()),
    );
  }

  async letViewersEdit(isAllowed: boolean) {
    this.#mayViewersDraw.value = isAllowed;
    this.#isRequesting.value = true;
    if (!this.#isShared.value) return;
    const outcome = await this.#requestDrawingRight();
    if (outcome.ok) this.meeting.tell('操作成功', 'complete');
    else this.meeting.tell(outcome.error.msg, 'fail');
  }

  async #requestDrawingRight() {
    const mayDraw = this.#mayViewersDraw.value;
    const { share, members, selfMember } = this.meeting;
    const outcome = await share.viewersEditAnnotation(mayDraw);
    if (mayDraw !== this.#mayViewersDraw.value) return outcome;
    // the service pushes the new right to the viewers, but perhaps not to the sharer, so it is set here
    if (outcome.ok)
      members.update([{ memid: selfMember.memid, is_allow_whiteboard_change: Number(mayDraw) }]);
    else this.#mayViewersDraw.value = this.#isAllowed.value;
    this.#isRequesting.value = false;
    return outcome;
  }

  async endShare() {
    if (await confirmStop(this.abortSignal)) this.opened.close();
  }

  protected override receive(text: string) {
    if (!this.#isAllowed.value) return;
    const viewer = openedBy(text);
    if (viewer === undefined) super.receive(text);
    else void this.#sendEarlierDrawings(viewer, text);
  }

  /**
   * When a viewer opens their board, the page sends them everything that they have drawn. It does this only once at a time
   * for each viewer, because otherwise a viewer could make this device upload without end.
   */
  async #sendEarlierDrawings(viewer: string, text: string) {
    if (this.#waitingViewers.has(viewer)) return;
    this.#waitingViewers.add(viewer);
    await this.#answers.get(viewer);
    this.#waitingViewers.delete(viewer);
    if (this.abortSignal.aborted) return;
    super.receive(text);
    const response = clock.sleep(RESPONSE_MS, this.abortSignal);
    this.#answers.set(
      viewer,
      response.then(() => this.meeting.share.whenDrawingsSent(viewer)),
    );
  }

  protected relay(text: string) {
    const { share, selfMember } = this.meeting;
    for (const memid of authorsOf(text, selfMember.memid))
      void share.spectatorEditorAnnotation(text, memid, this.abortSignal);
  }

  protected picture = () => this.page.picture();
}
