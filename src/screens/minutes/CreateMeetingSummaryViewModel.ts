import { computed, signal } from '@preact/signals';
import { createMeetSummary } from '../../api/recordings';
import { formatToDigitalyyyyMMdd, fromWire } from '../../core/dates';
import type { Page } from '../../core/navigation';
import { once } from '../../core/once';
import { userDefault } from '../../core/UserDefault';
import { whileBusy } from '../../ui/above/busy';
import { showNotice } from '../../ui/above/notice';
import { showFailure } from '../request';
import { forOthers } from './cleanHtml';
import { readMinutes } from './minutes';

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
  readonly canPublish = computed(() =>
    [this.publisher, this.number, this.plainText].every(({ value }) => value),
  );

  constructor(private readonly page: Page<'/CreateMeetingSummary'>) {
    const { summary, starttime } = page.args.detailModel;
    const minutes = readMinutes(summary);
    const start = fromWire(starttime);
    this.content.value = minutes?.content ?? '';
    this.publisher.value = minutes?.publisher || userDefault.userName.value || '未知';
    this.number.value = minutes?.number || (start ? formatToDigitalyyyyMMdd(start) : '');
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
        content: forOthers(this.content.value),
        publisher: this.publisher.value,
        number: this.number.value,
      }),
      '发布中...',
    );
    if (!published.ok) return showFailure(published.error);
    await showNotice('发布成功', 'complete');
    this.page.close();
  });
}
