import { batch, computed, type Signal, signal } from '@preact/signals';
import { fieldsOf, sparseRecord, string, tryRead } from '../../api/records/record';
import type { SignInData } from '../../api/records/rollCall';
import { createSignIn, querySignIn, updateSignIn } from '../../api/rollCall';
import { Attempts, unlessAborted } from '../../core/abortSignals';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { DEFAULT_RANGE, RANGES } from './ranges';

/** The standard fields of the form, and whether a new roll call has them. */
const STANDARD_FIELDS: ReadonlyMap<string, boolean> = new Map([
  ['姓名', true],
  ['联系方式', true],
  ['单位', true],
  ['职务', false],
]);
/** The limit for all fields of the form, including those that the user is typing. */
const MAX_FIELDS = 6;
const DEFAULT_MINUTES = 30;

const GivenTask = sparseRecord(fieldsOf(string, 'signinID', 'isLive', 'confid'));

/** A roll call while the host creates or edits it. */
export class CreateSignInViewModel {
  /** The names of all fields, and whether the form has them. */
  readonly fields = signal<ReadonlyMap<string, boolean>>(new Map());
  /** The names of custom fields that the user is typing. */
  readonly drafts = signal<readonly Signal<string>[]>([]);
  readonly isLimited = signal(false);
  readonly minutes = signal(DEFAULT_MINUTES);
  readonly range = signal(DEFAULT_RANGE);
  readonly isLive = signal(userDefault.createMeetType.value);
  /** Why the roll call failed to load. It can't be saved until it is loaded. */
  readonly failure = signal<string | undefined>(undefined);
  readonly isLoaded = signal(false);

  readonly selected = computed(() => this.#names(true));
  readonly others = computed(() => this.#names(false));
  /** The fields that will be saved. A custom field counts also if the user hasn't pressed 添加. */
  readonly #fieldsToSave = computed(() => {
    const typed = this.drafts.value.filter((draft) => draft.value !== this.#removed.get(draft));
    const names = [...this.selected.value, ...typed.map((draft) => draft.value.trimStart())];
    return [...new Set(names)].filter(Boolean);
  });
  readonly canStart = computed(() => this.isLoaded.value && this.#fieldsToSave.value.length > 0);
  readonly canAdd = computed(() => this.#count < MAX_FIELDS);
  /**
   * A removed custom field becomes a text field again, so that the user can edit its name. This has the name of each
   * such text field. It isn't saved until the user has changed it.
   */
  readonly #removed = new Map<Signal<string>, string>();
  #id = '';
  #initialContent = '';
  readonly #loads: Attempts;

  constructor(private readonly page: Page<'/SignIn'>) {
    this.#loads = new Attempts(page.signal);
    methodChannelManager.handle({ initSignIn: this.initSignIn }, page.signal);
    if (typeof page.args === 'string') this.#id = page.args;
    if (!this.initSignIn(page.args)) void this.load();
  }

  /** The host app can pass another roll call at any time. Returns `false` if `given` isn't a roll call. */
  readonly initSignIn = (given: unknown): boolean => {
    const task = tryRead(GivenTask, given);
    if (!task) return false;
    this.#id = task.signinID ?? '';
    this.isLive.value = task.isLive === '1';
    void this.load();
    return true;
  };

  readonly load = async () => {
    const attempt = this.#loads.next();
    this.failure.value = undefined;
    this.isLoaded.value = false;
    if (!this.#id) return this.#show(STANDARD_FIELDS);
    const reply = await unlessAborted(attempt, whileBusy(querySignIn(this.#id), '加载中...'));
    if (!reply) return undefined;
    if (reply.ok) return this.#showTask(reply.value.data ?? {});
    this.failure.value = `加载签到失败 ${reply.error.msg}`;
  };

  #showTask({ extends: fields = [], ctype, timing }: SignInData) {
    const names = new Map([...STANDARD_FIELDS.keys()].map((name) => [name, false]));
    for (const { text: name } of fields) if (name) names.set(name, true);
    this.#show(names, Math.floor(Number(timing) / 60) || 0, Number(ctype));
  }

  #show(fields: ReadonlyMap<string, boolean>, minutes = 0, range = 0) {
    batch(() => {
      this.fields.value = fields;
      this.minutes.value = minutes || DEFAULT_MINUTES;
      this.isLimited.value = minutes > 0;
      this.range.value = RANGES[range] ?? DEFAULT_RANGE;
      this.isLoaded.value = true;
    });
    this.#initialContent = this.#content;
  }

  #names = (isSelected: boolean) =>
    [...this.fields.value].flatMap(([name, selected]) => (selected === isSelected ? name : []));

  get #count() {
    return this.fields.value.size + this.drafts.value.length;
  }

  readonly addProject = (name: string) => {
    this.fields.value = new Map(this.fields.value).set(name, true);
  };

  /** A removed standard field can be added again. The name of a custom field returns to a text field for editing. */
  readonly removeProject = (name: string) => {
    const fields = new Map(this.fields.value);
    if (STANDARD_FIELDS.has(name)) fields.set(name, false);
    else fields.delete(name);
    batch(() => {
      this.fields.value = fields;
      if (STANDARD_FIELDS.has(name)) return;
      if (this.canAdd.value) this.addDraft();
      const empty = this.drafts.value.find((draft) => !draft.value.trim());
      if (!empty) return;
      this.#removed.set(empty, name);
      empty.value = name;
    });
  };

  readonly addDraft = () => {
    if (this.canAdd.value) this.drafts.value = [...this.drafts.value, signal('')];
  };

  readonly removeDraft = (draft: Signal<string>) => {
    this.drafts.value = this.drafts.value.filter((one) => one !== draft);
  };

  readonly finishDraft = (draft: Signal<string>) => {
    const name = draft.value.trimStart();
    if (!name) return;
    batch(() => {
      this.removeDraft(draft);
      this.addProject(name);
    });
  };

  get #content() {
    const minutes = this.isLimited.value && this.minutes.value;
    return JSON.stringify([this.#fieldsToSave.value, minutes, this.range.value]);
  }

  readonly hasChanges = () => this.isLoaded.value && this.#content !== this.#initialContent;

  readonly save = ignoreWhileBusy(async () => {
    if (!this.canStart.value) return;
    const id = this.#id;
    const task = {
      userid: userDefault.userid.value ?? '',
      ctype: Math.max(0, RANGES.indexOf(this.range.value)),
      timing: this.isLimited.value ? this.minutes.value * 60 : 0,
      names: this.#fieldsToSave.value,
    };
    const reply = await whileBusy(id ? updateSignIn({ id, ...task }) : createSignIn(task));
    if (this.page.signal.aborted) return;
    if (reply.ok) this.page.close(reply.value);
    else void showNotice(`${id ? '编辑' : '创建'}签到失败 ${reply.error.msg}`);
  });
}
