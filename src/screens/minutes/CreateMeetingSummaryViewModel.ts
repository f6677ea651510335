import { computed, signal } from '@preact/signals';
import { createMeetSummary } from '../../api/recordings';
import { formatToDigitalyyyyMMdd, fromWire } from '../../core/dates';
import { atEnd } from '../../core/lifetime';
import type { Page } from '../../core/navigation';
import { once } from '../../core/once';
import { userDefault } from '../../core/UserDefault';
import { whileBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';
import { showFailure } from '../request';
import { forOthers } from './cleanHtml';
import { draftsOfSession } from './drafts';
import { type Minutes, readMinutes } from './minutes';
import { isPictureComing } from './pictures';

export const LONGEST = 1000;

/** The minutes of a meeting while they are written. */
export class CreateMeetingSummaryViewModel {
  /** HTML. */
  readonly content = signal('');
  /** The same as people see it. */
  readonly plainText = signal('');
  readonly publisher = signal('');
  readonly number = signal('');
  /** The focus is in the text or in its toolbar. */
  readonly isEditing = signal(false);
  readonly canPublish = computed(
    () =>
      [this.publisher, this.number, this.plainText].every(({ value }) => value) &&
      !isPictureComing(this.content.value),
  );
  /** Published or given up: nothing is left to be written on. */
  #isDone = false;

  constructor(private readonly page: Page<'/CreateMeetingSummary'>) {
    const { seqid = '', summary = '', starttime } = page.args.detailModel;
    const drafts = draftsOfSession();
    const draft = drafts.get(seqid);
    const minutes = draft?.summary === summary ? draft.read() : readMinutes(summary);
    const start = fromWire(starttime);
    this.content.value = minutes?.content ?? '';
    this.publisher.value = minutes?.publisher || userDefault.userName.value || '未知';
    this.number.value = minutes?.number || (start ? formatToDigitalyyyyMMdd(start) : '');
    atEnd(page.signal, () => {
      if (!seqid) return;
      if (this.#isDone) drafts.delete(seqid);
      else drafts.set(seqid, { summary, read: () => this.#minutes });
    });
  }

  get #minutes(): Minutes {
    return { content: this.content.value, publisher: this.publisher.value, number: this.number.value };
  }

  readonly changeContent = (html: string, text: string) => {
    this.content.value = html;
    this.plainText.value = text;
  };

  readonly publish = once(async () => {
    if (!this.canPublish.value) return;
    if (this.plainText.value.length > LONGEST)
      return void showNotice(`会议纪要内容超出${LONGEST}字数限制，无法发布`, 'fail');
    const published = await whileBusy(
      createMeetSummary({
        confseqid: this.page.args.detailModel.seqid ?? '',
        ...this.#minutes,
        content: forOthers(this.content.value),
      }),
      '发布中...',
    );
    if (!published.ok) return showFailure(published.error);
    this.#isDone = true;
    await showNotice('发布成功', 'complete');
    this.page.close();
  });

  readonly giveUp = () => {
    this.#isDone = true;
    this.page.close();
  };
}
