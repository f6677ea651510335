import { pinyin } from 'pinyin-pro';
import { truncate } from '../../../core/truncate';
import type { Contact } from '../../../host/protocol';
import { dialled } from './mobile';

/** Somebody of the address book. */
export interface ContactSelectModel {
  /** Its place in the address book. */
  id: number;
  name: string;
  phones: readonly string[];
  /** The first letter of the name as it is spoken, else "#". */
  indexLetter: string;
}

const letterOf = (name: string) => {
  const spoken = pinyin(truncate(name.trim(), 1), { toneType: 'none', surname: 'head' });
  return /^[a-z]/i.test(spoken) ? spoken.charAt(0).toUpperCase() : '#';
};

export function readContact({ name, phones }: Contact, id: number): ContactSelectModel {
  const numbers = phones.map(dialled);
  const shown = name || numbers[0] || '';
  return { id, name: shown, phones: numbers, indexLetter: letterOf(shown) };
}

/** By letter, "#" first; among those of one letter in the order of the address book. */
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
