import { computed, signal } from '@preact/signals';
import { unlessAborted } from '../../../core/abortSignals';
import { getContacts } from '../../../platform/contacts';
import { requestPermission } from '../../../platform/permission';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { type ContactSelectModel, readContact, sectionsOf } from './contactSections';
import { isMobile } from './mobile';

const MOST = 5;

/** The address book, and who of it is chosen. */
export class ContactSelectViewModel {
  /** Unknown until it was read, and empty where it may not be. */
  readonly contactList = signal<readonly ContactSelectModel[]>();
  readonly sections = computed(() => sectionsOf(this.contactList.value ?? []));
  /** In the order in which they were chosen. */
  readonly selectedList = signal<readonly ContactSelectModel[]>([]);
  /** The numbers of those who have several and are not called at their first. */
  readonly #picked = signal<ReadonlyMap<ContactSelectModel, string>>(new Map());

  constructor(private readonly abortSignal: AbortSignal) {}

  phoneOf = (contact: ContactSelectModel) => this.#picked.value.get(contact) ?? contact.phones[0] ?? '';

  async dataHandle() {
    const read = async () => {
      const retry = () => void (this.abortSignal.aborted || this.dataHandle());
      if (!(await requestPermission('contacts', retry))) return [];
      return whileBusy(unlessAborted(this.abortSignal, getContacts()));
    };
    const contacts = await read().catch(() => {
      void showNotice('获取通讯录失败', 'fail');
    });
    this.contactList.value = (contacts ?? []).map(readContact);
  }

  /** Chooses somebody, or no longer. */
  changeSelectModel = (contact: ContactSelectModel) => {
    const others = this.selectedList.value.filter((one) => one !== contact);
    const isNew = others.length === this.selectedList.value.length;
    if (!isNew) this.selectedList.value = others;
    else if (!isMobile(this.phoneOf(contact))) void showNotice('您选择的手机号格式不正确', 'warning');
    else if (others.length === MOST) void showNotice(`最多只能选择${MOST}人`, 'warning');
    else this.selectedList.value = [...others, contact];
  };

  pickPhone = (contact: ContactSelectModel, phone: string) => {
    if (isMobile(phone)) this.#picked.value = new Map([...this.#picked.value, [contact, phone]]);
    else void showNotice('您选择的手机号格式不正确', 'warning');
  };

  /** Whoever stands twice in the address book is called once. */
  get invitees() {
    const byPhone = new Map(this.selectedList.value.map((contact) => [this.phoneOf(contact), contact]));
    return [...byPhone].map(([usertel, { name }]) => ({ username: name, usertel }));
  }

  clear = () => {
    this.selectedList.value = [];
  };
}
