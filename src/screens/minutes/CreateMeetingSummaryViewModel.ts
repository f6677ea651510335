import { computed, signal } from '@preact/signals';
import { createMeetSummary, getPastMeeting } from '../../api/recordings';
import { onAbort } from '../../core/abortSignals';
import { formatToDigitalyyyyMMdd, fromWire } from '../../core/dates';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { OverwriteCheck } from '../OverwriteCheck';
import { showFailure } from '../request';
import { forOthers } from './cleanHtml';
import { draftsOfSession } from './drafts';
import { type Minutes, readMinutes } from './minutes';
import { isPictureComing } from './pictures';

export const LONGEST = 1000;

/** However the service or the host application writes them. */
const asText = (summary: string) => JSON.stringify(readMinutes(summary) ?? '');

const BUSY = '发布中...';
const CHANGED = {
  title: '其他设备已发布新的会议纪要',
  content: '替换：以您现在的内容取代它\n返回：保留它，您可以继续编辑',
};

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
  readonly #replacing;

  constructor(private readonly page: Page<'/CreateMeetingSummary'>) {
    const { seqid = '', summary = '', starttime } = page.args.detailModel;
    const drafts = draftsOfSession();
    const draft = drafts.get(seqid);
    const kept = draft?.summary === summary ? draft : undefined;
    const minutes = kept ? kept.read() : readMinutes(summary);
    const start = fromWire(starttime);
    // the record from the host app may be older than the published minutes
    this.#replacing = kept?.replacing ?? new OverwriteCheck(asText(summary));
    this.content.value = minutes?.content ?? '';
    this.publisher.value = minutes?.publisher || userDefault.userName.value || '未知';
    this.number.value = minutes?.number || (start ? formatToDigitalyyyyMMdd(start) : '');
    onAbort(page.signal, () => {
      if (!seqid) return;
      if (this.#isDone) drafts.delete(seqid);
      else drafts.set(seqid, { summary, replacing: this.#replacing, read: () => this.#minutes });
    });
  }

  get #minutes(): Minutes {
    return { content: this.content.value, publisher: this.publisher.value, number: this.number.value };
  }

  readonly changeContent = (html: string, text: string) => {
    this.content.value = html;
    this.plainText.value = text;
  };

  readonly publish = ignoreWhileBusy(async () => {
    if (!this.canPublish.value) return;
    if (this.plainText.value.length > LONGEST)
      return void showNotice(`会议纪要内容超出${LONGEST}字数限制，无法发布`, 'fail');
    const minutes = { ...this.#minutes, content: forOthers(this.content.value) };
    const saved = { own: JSON.stringify(minutes), there: this.#published(), question: CHANGED, busy: BUSY };
    if (!(await this.#replacing.mayOverwrite(saved))) return;
    const published = await whileBusy(
      createMeetSummary({ confseqid: this.page.args.detailModel.seqid ?? '', ...minutes }),
      BUSY,
    );
    if (!published.ok) return showFailure(published.error);
    this.#isDone = true;
    await showNotice('发布成功', 'complete');
    this.page.close();
  });

  /** What others read now; nothing if there is none, or the service doesn't tell. */
  async #published(): Promise<string | undefined> {
    const { seqid = '' } = this.page.args.detailModel;
    if (!seqid) return undefined;
    const found = await getPastMeeting({ userid: userDefault.userid.value ?? '', seqid });
    const summary = found.ok && found.value.data?.find((one) => one.seqid === seqid)?.summary;
    return summary ? asText(summary) : undefined;
  }

  readonly giveUp = () => {
    this.#isDone = true;
    this.page.close();
  };
}
