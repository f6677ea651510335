import { batch, computed, type Signal, signal } from '@preact/signals';
import { all, readable, sparseRecord, text } from '../../api/records/record';
import type { SignInData } from '../../api/records/rollCall';
import { createSignIn, querySignIn, updateSignIn } from '../../api/rollCall';
import { Attempts, unlessAborted } from '../../core/abortSignals';
import { ignoreWhileBusy } from '../../core/ignoreWhileBusy';
import type { Page } from '../../core/navigation';
import { userDefault } from '../../core/UserDefault';
import { methodChannelManager } from '../../host/MethodChannelManager';
import { whileBusy } from '../../ui/overlays/busy';
import { showNotice } from '../../ui/overlays/notice';
import { RANGES, USUAL_RANGE } from './ranges';

/** What people are usually asked for, and whether a new roll call does. */
const STANDARD: ReadonlyMap<string, boolean> = new Map([
  ['姓名', true],
  ['联系方式', true],
  ['单位', true],
  ['职务', false],
]);
/** Items in all, with those that are being written. */
const MOST = 6;
const USUAL_LIMIT = 30;

const GivenTask = sparseRecord(all(text, 'signinID', 'isLive', 'confid'));

/** A roll call that a host makes or changes. */
export class CreateSignInViewModel {
  /** Every item by its name, and whether people are asked for it. */
  readonly items = signal<ReadonlyMap<string, boolean>>(new Map());
  /** Items of one's own that are being written. */
  readonly drafts = signal<readonly Signal<string>[]>([]);
  readonly isLimited = signal(false);
  readonly minutes = signal(USUAL_LIMIT);
  readonly range = signal(USUAL_RANGE);
  readonly isLive = signal(userDefault.createMeetType.value);
  /** Why the roll call could not be loaded. Until it is there, nothing is saved over it. */
  readonly failure = signal<string | undefined>(undefined);
  readonly isLoaded = signal(false);

  readonly chosen = computed(() => this.#named(true));
  readonly others = computed(() => this.#named(false));
  /** Whatever people will be asked for: also what was typed and not confirmed. */
  readonly #wanted = computed(() => {
    const typed = this.drafts.value.filter((draft) => draft.value !== this.#removed.get(draft));
    const names = [...this.chosen.value, ...typed.map((draft) => draft.value.trimStart())];
    return [...new Set(names)].filter(Boolean);
  });
  readonly canStart = computed(() => this.isLoaded.value && this.#wanted.value.length > 0);
  readonly canAdd = computed(() => this.#count < MOST);
  /** What was taken away and only stands in its row to be written anew. */
  readonly #removed = new Map<Signal<string>, string>();
  #id = '';
  readonly #loads: Attempts;

  constructor(private readonly page: Page<'/SignIn'>) {
    this.#loads = new Attempts(page.signal);
    methodChannelManager.handle({ initSignIn: this.initSignIn }, page.signal);
    if (typeof page.args === 'string') this.#id = page.args;
    if (!this.initSignIn(page.args)) void this.load();
  }

  /** The host may tell of another roll call at any time. Answers whether it did. */
  readonly initSignIn = (given: unknown): boolean => {
    const task = readable(GivenTask, given);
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
    if (!this.#id) return this.#take(STANDARD);
    const reply = await unlessAborted(attempt, whileBusy(querySignIn(this.#id), '加载中...'));
    if (!reply) return undefined;
    if (reply.ok) return this.#takeTask(reply.value.data ?? {});
    this.failure.value = `加载签到失败 ${reply.error.msg}`;
  };

  #takeTask({ extends: fields = [], ctype, timing }: SignInData) {
    const items = new Map([...STANDARD.keys()].map((name) => [name, false]));
    for (const { text: name } of fields) if (name) items.set(name, true);
    this.#take(items, Math.floor(Number(timing) / 60) || 0, Number(ctype));
  }

  #take(items: ReadonlyMap<string, boolean>, minutes = 0, range = 0) {
    batch(() => {
      this.items.value = items;
      this.minutes.value = minutes || USUAL_LIMIT;
      this.isLimited.value = minutes > 0;
      this.range.value = RANGES[range] ?? USUAL_RANGE;
      this.isLoaded.value = true;
    });
  }

  #named = (isOn: boolean) => [...this.items.value].flatMap(([name, on]) => (on === isOn ? name : []));

  get #count() {
    return this.items.value.size + this.drafts.value.length;
  }

  readonly addProject = (name: string) => {
    this.items.value = new Map(this.items.value).set(name, true);
  };

  /** A usual item can be chosen again; one's own is there to be written anew. */
  readonly removeProject = (name: string) => {
    const items = new Map(this.items.value);
    if (STANDARD.has(name)) items.set(name, false);
    else items.delete(name);
    batch(() => {
      this.items.value = items;
      if (STANDARD.has(name)) return;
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

  readonly save = ignoreWhileBusy(async () => {
    if (!this.canStart.value) return;
    const id = this.#id;
    const task = {
      userid: userDefault.userid.value ?? '',
      ctype: Math.max(0, RANGES.indexOf(this.range.value)),
      timing: this.isLimited.value ? this.minutes.value * 60 : 0,
      names: this.#wanted.value,
    };
    const reply = await whileBusy(id ? updateSignIn({ id, ...task }) : createSignIn(task));
    if (this.page.signal.aborted) return;
    if (reply.ok) this.page.close(reply.value);
    else void showNotice(`${id ? '编辑' : '创建'}签到失败 ${reply.error.msg}`);
  });
}
