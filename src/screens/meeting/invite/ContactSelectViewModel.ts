import { computed, signal } from '@preact/signals';
import { unlessAborted } from '../../../core/abortSignals';
import { getContacts } from '../../../platform/contacts';
import { requestPermission } from '../../../platform/permission';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { type ContactSelectModel, readContacts, sectionsOf } from './contactSections';
import { isMobile } from './mobile';

const MAX_INVITEES = 5;

/** The device's address book, and the contacts that the user has selected. */
export class ContactSelectViewModel {
  /** `undefined` until it was read. Empty if the user doesn't allow that. */
  readonly contactList = signal<readonly ContactSelectModel[]>();
  readonly sections = computed(() => sectionsOf(this.contactList.value ?? []));
  /** In the order in which they were selected. */
  readonly selectedList = signal<readonly ContactSelectModel[]>([]);
  /** The chosen numbers of contacts with several. Without a choice, the first one is called. */
  readonly #picked = signal<ReadonlyMap<ContactSelectModel, string>>(new Map());

  constructor(private readonly abortSignal: AbortSignal) {}

  phoneOf = (contact: ContactSelectModel) => this.#picked.value.get(contact) ?? contact.phones[0] ?? '';

  async dataHandle() {
    const read = async () => {
      const isGranted = await requestPermission('contacts', () => void this.dataHandle(), this.abortSignal);
      if (!isGranted) return [];
      return whileBusy(unlessAborted(this.abortSignal, getContacts().then(readContacts)));
    };
    const contacts = await read().catch(() => {
      void showNotice('获取通讯录失败', 'fail');
    });
    this.contactList.value = contacts ?? [];
  }

  /** Selects a contact, or removes the selection. */
  changeSelectModel = (contact: ContactSelectModel) => {
    const others = this.selectedList.value.filter((one) => one !== contact);
    const isNew = others.length === this.selectedList.value.length;
    if (!isNew) this.selectedList.value = others;
    else if (!isMobile(this.phoneOf(contact))) void showNotice('您选择的手机号格式不正确', 'warning');
    else if (others.length === MAX_INVITEES) void showNotice(`最多只能选择${MAX_INVITEES}人`, 'warning');
    else this.selectedList.value = [...others, contact];
  };

  pickPhone = (contact: ContactSelectModel, phone: string) => {
    if (isMobile(phone)) this.#picked.value = new Map([...this.#picked.value, [contact, phone]]);
    else void showNotice('您选择的手机号格式不正确', 'warning');
  };

  /** Contacts with the same number are called once. */
  get invitees() {
    const byPhone = new Map(this.selectedList.value.map((contact) => [this.phoneOf(contact), contact]));
    return [...byPhone].map(([usertel, { name }]) => ({ username: name, usertel }));
  }

  clear = () => {
    this.selectedList.value = [];
  };
}
