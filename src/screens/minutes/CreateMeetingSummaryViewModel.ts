import { computed, signal } from '@preact/signals';
import { createMeetSummary, getPastMeeting } from '../../api/recordings';
import { formatToDigitalyyyyMMdd, fromWire } from '../../core/dates';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { showAlert } from '../../ui/overlays/alerts';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { confirmDiscard } from '../confirmDiscard';
import { draftOf } from '../drafts';
import { showFailure } from '../request';
import { htmlToPublish } from './cleanHtml';
import { hasUnconvertedImage } from './images';
import { addPublished, latestMinutes, type Minutes, readMinutes, versionOf } from './minutes';

export const MAX_LENGTH = 1000;

const PUBLISHING = '发布中...';
const NEWER_VERSION = {
  title: '其他设备已发布新的会议纪要',
  content: '替换：以您现在的内容取代它\n返回：保留它，您的内容存为草稿',
  confirm: '替换',
  cancel: '返回',
};
const DRAFT_OR_PUBLISHED = {
  title: '您有未发布的会议纪要',
  content: '草稿：您未发布的内容\n已发布：现在已发布的内容',
  confirm: '草稿',
  cancel: '已发布',
};

/** The minutes of a meeting while the user edits them. */
export class CreateMeetingSummaryViewModel {
  /** HTML. */
  readonly content = signal('');
  readonly plainText = signal('');
  readonly publisher = signal('');
  readonly number = signal('');
  /** The text or its toolbar has the focus. */
  readonly isEditing = signal(false);
  /** False while the user chooses between a draft and the published minutes. */
  readonly isOpen = signal(false);
  readonly canPublish = computed(
    () =>
      [this.publisher, this.number, this.plainText].every(({ value }) => value) &&
      !hasUnconvertedImage(this.content.value),
  );
  readonly cancel: () => void;
  readonly #seqid: string;
  readonly #draft;
  /** The versions that may be replaced without a question, because the user has seen or written them. */
  readonly #knownVersions: Set<string>;
  /** The minutes without unpublished changes, as JSON. Empty while the editor shows a draft. */
  #published: string | undefined;

  constructor(private readonly page: Page<'/CreateMeetingSummary'>) {
    const { seqid = '' } = page.args.detailModel;
    const { summary, knownVersions } = latestMinutes(page.args.detailModel);
    this.#seqid = seqid;
    this.#knownVersions = new Set(knownVersions);
    this.#draft = draftOf<Minutes>(`minutes ${seqid}`);
    if (this.#draft.read) void this.#chooseVersion(this.#draft.read(), versionOf(summary));
    else this.#open(readMinutes(summary));
    this.cancel = confirmDiscard(page, this.#wouldLoseChanges);
    const keepDraft = () => this.#wouldLoseChanges() && this.#keepDraft();
    session.signal.addEventListener('abort', keepDraft, { signal: page.signal });
  }

  async #chooseVersion(draft: Minutes, known: string) {
    const published = (await whileBusy(this.#fetchPublished())) ?? known;
    const wantsDraft = await showAlert(DRAFT_OR_PUBLISHED, this.page.signal);
    if (wantsDraft === undefined) return this.page.close();
    this.#knownVersions.add(published);
    if (wantsDraft) {
      this.#draft.read = undefined;
      this.#published = '';
    }
    this.#open(wantsDraft ? draft : readMinutes(published));
  }

  #open(minutes: Minutes | undefined) {
    const start = fromWire(this.page.args.detailModel.starttime);
    this.content.value = minutes?.content ?? '';
    this.publisher.value = minutes?.publisher || userDefault.userName.value || '未知';
    this.number.value = minutes?.number || (start ? formatToDigitalyyyyMMdd(start) : '');
    this.isOpen.value = true;
  }

  get #minutes(): Minutes {
    return {
      content: htmlToPublish(this.content.value),
      publisher: this.publisher.value,
      number: this.number.value,
    };
  }

  readonly #readDraft = () => this.#minutes;
  readonly #keepDraft = () => {
    this.#draft.read = this.#readDraft;
  };

  readonly #wouldLoseChanges = () => {
    const isKept = this.#draft.read === this.#readDraft;
    return this.isOpen.value && !isKept && JSON.stringify(this.#minutes) !== this.#published;
  };

  /** Called by the editor with its text when it opens, and after each change. */
  readonly changeContent = (html: string, text: string) => {
    this.content.value = html;
    this.plainText.value = text;
    this.#published ??= JSON.stringify(this.#minutes);
  };

  readonly publish = ignoreWhileBusy(async () => {
    if (!this.canPublish.value) return;
    if (this.plainText.value.length > MAX_LENGTH)
      return void showNotice(`会议纪要内容超出${MAX_LENGTH}字数限制，无法发布`, 'fail');
    const minutes = this.#minutes;
    const own = JSON.stringify(minutes);
    const mayPublish = await this.#mayReplacePublished();
    // the user may have discarded the text in the meantime
    if (this.page.signal.aborted) return;
    if (!mayPublish) return this.#keepDraft();
    // before the request, because the service may save the minutes although its response gets lost
    this.#knownVersions.add(own);
    const reply = await whileBusy(createMeetSummary({ confseqid: this.#seqid, ...minutes }), PUBLISHING);
    if (!reply.ok) return showFailure(reply.error);
    this.#published = own;
    addPublished(this.#seqid, { summary: own, knownVersions: this.#knownVersions });
    this.#draft.read = undefined;
    await showNotice('发布成功', 'complete');
    // the user may have written more in the meantime
    if (!this.#wouldLoseChanges()) this.page.close();
  });

  /** Asks first if another device has published minutes that the user hasn't seen. */
  async #mayReplacePublished(): Promise<boolean> {
    const published = await whileBusy(this.#fetchPublished(), PUBLISHING);
    if (published === undefined || this.#knownVersions.has(published)) return true;
    if (!(await showAlert(NEWER_VERSION, this.page.signal))) return false;
    this.#knownVersions.add(published);
    return true;
  }

  /** The minutes that the service has now. `undefined` if there are none, or the service doesn't respond. */
  async #fetchPublished(): Promise<string | undefined> {
    const reply = await getPastMeeting({ userid: userDefault.userid.value ?? '', seqid: this.#seqid });
    const summary = reply.ok && reply.value.data?.find(({ seqid }) => seqid === this.#seqid)?.summary;
    return summary ? versionOf(summary) : undefined;
  }
}
