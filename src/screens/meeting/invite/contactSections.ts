import { pinyin } from 'pinyin-pro';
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

const letterOf = (name: string) => {
  const pinyinName = pinyin(truncate(name.trim(), 1), { toneType: 'none', surname: 'head' });
  return /^[a-z]/i.test(pinyinName) ? pinyinName.charAt(0).toUpperCase() : '#';
};

export function readContact({ name, phones }: Contact, id: number): ContactSelectModel {
  const numbers = phones.map(toDialString);
  const shownName = name || numbers[0] || '';
  return { id, name: shownName, phones: numbers, indexLetter: letterOf(shownName) };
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
