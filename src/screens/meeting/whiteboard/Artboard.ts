import { effect, signal } from '@preact/signals';
import { clock } from '../../../core/clock';
import { formatToDigital } from '../../../core/dates';
import { atEnd } from '../../../core/lifetime';
import { systemInfoModel } from '../../../core/SystemTool';
import type { Meeting } from '../../../meeting/Meeting';
import { saveToGallery } from '../../../platform/files';
import { showNotice } from '../../../ui/above/notice';
import type { BoardPage } from './BoardPage';
import {
  type DrawingTool,
  type DrawingToolType,
  drawingTools,
  penColors,
  penWidths,
  type ToolPenColor,
  type ToolPenWidth,
} from './choices';

/** From this API level on the host application lays its own toolbar over a board. */
const HOST_TOOLBAR = 27;

/** A board and what is chosen on its toolbar: the own one, or the transparent one over what somebody shares. */
export abstract class Artboard {
  readonly toolType = signal<DrawingTool>('pencil');
  readonly penColor = signal<ToolPenColor>('color_red');
  readonly penWidth = signal<ToolPenWidth>('width_1');
  readonly showsToolbar = signal(!(Number(systemInfoModel.value?.cosversion) >= HOST_TOOLBAR));
  readonly isLoaded = signal(false);
  protected page?: BoardPage;

  constructor(
    readonly meeting: Meeting,
    readonly life: AbortSignal,
  ) {}

  /** The page stands: it learns of every choice, and what is drawn goes to and fro. */
  load(page: BoardPage) {
    this.page = page;
    this.isLoaded.value = true;
    this.follow(() => page.call('setPaintColor', penColors[this.penColor.value].colour));
    this.follow(() => page.call('setDrawingTool', drawingTools[this.toolType.value].word));
    this.follow(() =>
      page.call('setOptions', JSON.stringify(penWidths[this.penWidth.value], ['strokeWidth'])),
    );
    page.events.on('message', (text) => this.relay(text), this.life);
    this.meeting.events.on('WhiteboardChange', (text) => this.receive(text), this.life);
  }

  protected follow(choice: () => void) {
    atEnd(this.life, effect(choice));
  }

  pick(tool: DrawingToolType) {
    if (tool === 'clear') this.page?.call('clear');
    else if (tool === 'save') void this.#save();
    else this.toolType.value = tool;
  }

  async #save() {
    const picture = await this.picture();
    const name = `白板${formatToDigital(new Date(clock.now()))}.png`;
    const isSaved = picture !== undefined && (await saveToGallery(name, picture));
    void showNotice(isSaved ? '保存成功' : '保存失败', isSaved ? 'complete' : 'fail');
  }

  /** Somebody else has drawn, or changed what was drawn here. */
  protected receive(text: string) {
    this.page?.call('changeObject', text);
  }

  /** Tells others of what happened on the page. */
  protected abstract relay(text: string): void;
  protected abstract picture(): Promise<Blob | undefined>;
  /** The page can't be shown. */
  abstract fail(): void;
  /** The person wants to be done with the board. */
  abstract endShare(): void;
}
