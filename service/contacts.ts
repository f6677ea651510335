import type { Store } from './Store';

export interface Contact {
  /** Empty if the contact has only a phone number. */
  name: string;
  /** Phone numbers with spaces, hyphens or country codes. */
  phones: string[];
}

const surnames = '艾白蔡陈邓范高何贾孔李马倪欧彭秦任孙唐王许杨赵张刘黄周吴徐胡朱林郭罗';
const givenNames = '伟芳娜敏静丽强磊军洋勇艳杰涛明超嘉怡子轩';
const CONTACT_COUNT = 5000;

const phoneNumber = (index: number) => `199 0000 ${String(index).padStart(4, '0')}`;

/** Returns a sample contact. Every tenth has a second number, and some numbers have a country code. */
export function sampleContact(index: number): Contact {
  const [row, column] = [Math.floor(index / surnames.length), index % surnames.length];
  const pick = (which: number) => givenNames[which % givenNames.length];
  const name = `${surnames[column]}${pick(row + column)}${pick(Math.floor(row / givenNames.length) + 3 * column)}`;
  const first = index % 7 ? phoneNumber(index) : `+86 ${phoneNumber(index)}`;
  return { name, phones: index % 10 ? [first] : [first, `010-5555-${String(index).padStart(4, '0')}`] };
}

/** The address book for browsers without a host app: the sample users, who accept calls, and many other contacts. */
export function contacts({ users }: Store): Contact[] {
  const known = [...users.values()].map(({ username, utel }) => ({ name: username, phones: [utel] }));
  const unusual = [
    { name: 'Alice', phones: ['199-0000-9001'] },
    { name: '', phones: ['19900009002'] },
    { name: '没有号码', phones: [] },
  ];
  const others = Array.from({ length: CONTACT_COUNT - known.length - unusual.length }, (_, index) =>
    sampleContact(index),
  );
  return [...known, ...unusual, ...others].sort((a, b) => a.name.localeCompare(b.name, 'zh'));
}
