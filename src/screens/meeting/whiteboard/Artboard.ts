import { signal } from '@preact/signals';
import { clock } from '../../../core/clock';
import { formatToDigital } from '../../../core/dates';
import { logger } from '../../../core/log';
import { systemInfoModel } from '../../../core/SystemTool';
import type { Meeting } from '../../../meeting/Meeting';
import { saveToGallery } from '../../../platform/files';
import { showNotice } from '../../../ui/overlays/notice';
import { BoardPage } from './BoardPage';
import {
  type DrawingTool,
  type DrawingToolType,
  drawingTools,
  penColors,
  penWidths,
  type ToolPenColor,
  type ToolPenWidth,
  ToolSetting,
} from './choices';

const log = logger('whiteboard');

/** From this API level on, the host app shows its own toolbar over a whiteboard. */
const HOST_TOOLBAR_API_LEVEL = 27;

/**
 * A whiteboard and the settings of its toolbar: the user's own one, or a transparent one over another member's share.
 */
export abstract class Artboard {
  readonly page: BoardPage;
  readonly penColor = new ToolSetting<ToolPenColor>('color_red', (name) =>
    this.page.call('setPaintColor', penColors[name].colour),
  );
  readonly toolType = new ToolSetting<DrawingTool>('pencil', (name) =>
    this.page.call('setDrawingTool', drawingTools[name].pageName),
  );
  readonly penWidth = new ToolSetting<ToolPenWidth>('width_1', (name) =>
    this.page.call('setOptions', JSON.stringify(penWidths[name], ['strokeWidth'])),
  );
  readonly showsToolbar = signal(!(Number(systemInfoModel.value?.cosversion) >= HOST_TOOLBAR_API_LEVEL));

  constructor(
    readonly meeting: Meeting,
    readonly abortSignal: AbortSignal,
  ) {
    this.page = new BoardPage(abortSignal);
    const { events } = this.page;
    events.on('ready', () => this.sendToPage(), abortSignal);
    events.on('failed', () => log.warning('the whiteboard page has not loaded'), abortSignal);
    events.on('message', (text) => void this.relay(text), abortSignal);
    meeting.events.on('WhiteboardChange', (text) => this.receive(text), abortSignal);
  }

  /** Sends all settings to a page that has just loaded. */
  protected sendToPage() {
    for (const setting of [this.penColor, this.toolType, this.penWidth]) setting.sendToPage();
  }

  pick(tool: DrawingToolType) {
    if (tool === 'clear') this.page.call('clear');
    else if (tool === 'save') void this.#save();
    else this.toolType.pick(tool);
  }

  async #save() {
    const picture = await this.picture();
    const name = `白板${formatToDigital(new Date(clock.now()))}.png`;
    const isSaved = picture !== undefined && (await saveToGallery(name, picture));
    void showNotice(isSaved ? '保存成功' : '保存失败', isSaved ? 'complete' : 'fail');
  }

  /** Shows a change by another member on the page. */
  protected receive(text: string) {
    this.page.call('changeObject', text);
  }

  /** Sends a change on the page to other members. */
  protected abstract relay(text: string): unknown;
  protected abstract picture(): Promise<Blob | undefined>;
  /** Called when the user closes the whiteboard. */
  abstract endShare(): void;
}
