import { truncate } from '../../../core/truncate';
import type { Contact } from '../../../host/protocol';
import { toDialString } from './mobile';

/** A contact of the address book. */
export interface ContactSelectModel {
  /** The index in the address book. */
  id: number;
  name: string;
  phones: readonly string[];
  /** The first letter of the name in pinyin, or "#". */
  indexLetter: string;
}

/**
 * Loads the pinyin dictionary. It has 145 KB, so it is loaded together with the address book and not with the page,
 * which a running meeting preloads. Without a network, all Chinese names are listed under "#".
 */
const loadPinyin = () =>
  import('pinyin-pro').then(
    ({ pinyin }) =>
      (name: string) =>
        pinyin(name, { toneType: 'none', surname: 'head' }),
    () => (name: string) => name,
  );

export async function readContacts(contacts: readonly Contact[]): Promise<ContactSelectModel[]> {
  const toPinyin = await loadPinyin();
  const letterOf = (name: string) => {
    const pinyinName = toPinyin(truncate(name.trim(), 1));
    return /^[a-z]/i.test(pinyinName) ? pinyinName.charAt(0).toUpperCase() : '#';
  };
  return contacts.map(({ name, phones }, id) => {
    const numbers = phones.map(toDialString);
    const shownName = name || numbers[0] || '';
    return { id, name: shownName, phones: numbers, indexLetter: letterOf(shownName) };
  });
}

/** Groups contacts by their letter, "#" first. Contacts of one letter keep the order of the address book. */
export function sectionsOf(contacts: readonly ContactSelectModel[]) {
  const letters = new Map<string, ContactSelectModel[]>();
  for (const contact of contacts) {
    const { indexLetter } = contact;
    letters.set(indexLetter, [...(letters.get(indexLetter) ?? []), contact]);
  }
  return [...letters]
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([title, items]) => ({ title, items }));
}
