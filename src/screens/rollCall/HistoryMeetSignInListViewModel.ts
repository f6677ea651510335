import { computed, signal } from '@preact/signals';
import { HistoryDetailModel } from '../../api/records/history';
import { fieldsOf, sparseRecord, string, type TypeOf, tryRead } from '../../api/records/record';
import { SignInMemberListModel } from '../../api/records/rollCall';
import { querySignInMemberList, stopSignIn } from '../../api/rollCall';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { PagedList } from '../../core/PagedList';
import { ok } from '../../core/result';
import { spreadsheet } from '../../core/spreadsheet';
import { byTime, type Order } from '../../core/timeOrder';
import { application } from '../../host/channels';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { exportFile, openFile } from '../../platform/files';
import { showNotice } from '../../ui/overlays/notice';
import { request } from '../request';
import { allRespondents, keyOf, type Respondent, tableOf } from './answers';

const RollCall = sparseRecord(fieldsOf(string, 'signinid', 'isLive', 'signInDidEnd', 'confid'));

/** The people who answered a roll call, of a past meeting or of the meeting that the host app runs. */
export class HistoryMeetSignInListViewModel {
  /** The past meeting. `undefined` for a meeting that the host app runs. */
  readonly meeting: HistoryDetailModel | undefined;
  readonly order = signal<Order>('最旧到最新');
  readonly #rollCall = signal<TypeOf<typeof RollCall> | undefined>(undefined);
  readonly list = new PagedList<Respondent, SignInMemberListModel>({
    load: async () =>
      this.#id
        ? querySignInMemberList(this.#id)
        : ok(tryRead(SignInMemberListModel, this.page.args?.signInData) ?? {}),
    rowsOf: ({ data }) => allRespondents(data ?? {}),
    pagesOf: () => 1,
    keyOf,
  });

  /** Whether the host app has passed the roll call. In this case, the host app also closes the page. */
  readonly isOfHostApp = computed(() => this.#rollCall.value !== undefined);
  readonly isRunning = computed(() => Boolean(this.#id) && this.#rollCall.value?.signInDidEnd === '0');
  readonly people = computed(() => byTime(this.list.rows.value, ({ time }) => time, this.order.value));
  readonly participants = computed(() => this.people.value.filter(({ isViewer }) => !isViewer));
  readonly viewers = computed(() => this.people.value.filter(({ isViewer }) => isViewer));
  /** Whether the list has a section for viewers. Some webinars are only recognised by their viewers. */
  readonly isLive = computed(
    () => (this.meeting?.islive ?? this.#rollCall.value?.isLive) === '1' || this.viewers.value.length > 0,
  );

  readonly stopSignIn: () => Promise<void>;

  constructor(private readonly page: Page<'/HistoryMeetSignInList'>) {
    this.meeting = tryRead(HistoryDetailModel, page.args?.meetData);
    const stop = request(page, stopSignIn, (_, { signinid }) => {
      // the host app may show another roll call by now
      if (signinid === this.#id) this.#rollCall.value = { ...this.#rollCall.value, signInDidEnd: '1' };
      application.tell('signInStopSuccessful');
    });
    this.stopSignIn = () => stop({ confid: this.#rollCall.value?.confid ?? '', signinid: this.#id });
    if (this.meeting) void this.list.reload();
    else methodChannelManager.handle({ initSigninMemberList: this.initSigninMemberList }, page.signal);
  }

  get #id() {
    return this.#rollCall.value?.signinid ?? '';
  }

  readonly initSigninMemberList = (given: unknown) => {
    const rollCall = tryRead(RollCall, given);
    if (!rollCall) return;
    const isAnother = rollCall.signinid !== this.#id;
    this.#rollCall.value = rollCall;
    void (isAnother ? this.list.restart() : this.refresh());
  };

  readonly refresh = async () => {
    if (!this.isOfHostApp.value) return false;
    const isLoaded = await this.list.reload();
    if (isLoaded === false) void showNotice(this.list.failure.value?.msg ?? '');
    return isLoaded;
  };

  readonly exportFile = ignoreWhileBusy(async () => {
    const { theme = '', signinid = '' } = this.meeting ?? {};
    const { heads, rows } = tableOf([...this.participants.value, ...this.viewers.value]);
    const path = await exportFile('download', `${theme}签到名单${signinid}.xlsx`, () =>
      spreadsheet('签到名单', heads, rows),
    );
    if (!path) return;
    void showNotice('已导出签到名单', 'complete');
    openFile(path);
  });
}
