/*
 * Checks the comparison of H.264 profiles and the choice of the answered level, with tables of ids
 * and one test for invalid input. A helper builds the codec parameters that both functions take.
 */
import { expect, test } from 'vitest';
import { answerProfileLevelId, isSameProfile } from './h264';

/**
 * Leaves out absent keys, so `id()` gives `{}` and the default id applies.
 */
const id = (id?: string, asymmetric?: unknown) => ({
  ...(id && { 'profile-level-id': id }),
  ...(asymmetric !== undefined && { 'level-asymmetry-allowed': asymmetric }),
});

// Two invalid ids are not the same profile, although both parse to `undefined`.
test.each([
  ['42e01f', '42C02A', true], // two ids of constrained baseline
  ['42e01f', '4d801f', true], // main with the constraint of constrained baseline
  ['42e01f', undefined, true],
  ['42e01f', '42001f', false],
  ['640c1f', '64001f', false],
  ['42e01f', 'nonsense', false],
  ['nonsense', 'nonsense', false],
])('compares the profiles of %s and %s: %s', (a, b, same) => {
  expect(isSameProfile(id(a), id(b))).toBe(same);
});

// For level 1b, 42f00b carries the extra flag and counts as 10.5, less than the 11 of 42e00b.
test.each([
  ['the lower level', id('42e01f'), id('42e028'), '42e01f'],
  ['the lower level when only one side allows another', id('42e028', 1), id('42e01f'), '42e01f'],
  ['its own level when both allow it', id('42e028', 1), id('42e01f', '1'), '42e028'],
  ['level 1b, which is below 1.1', id('42f00b'), id('42e00b'), '42f00b'],
  ['level 1.0, which is below 1b', id('42f00b'), id('42e00a'), '42e00a'],
  ['none when neither side names one', id(), id(), undefined],
])('negotiates the id for the SDP answer: %s', (_, local, remote, answer) => {
  expect(answerProfileLevelId(local, remote)).toBe(answer);
});

test('throws an error that names the side with the invalid id', () => {
  expect(() => answerProfileLevelId(id('x'), id('42e01f'))).toThrow('invalid local_profile_level_id');
  expect(() => answerProfileLevelId(id('42e01f'), id('x'))).toThrow('invalid remote_profile_level_id');
});
