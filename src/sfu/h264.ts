/** This module negotiates the "profile-level-id" of H.264 (RFC 6184, sections 8.1 and 8.2.2). */

type Parameters = Record<string, unknown>;

const CONSTRAINED_BASELINE = '42e0';

/** profile_idc, the mask and the value of profile_iop, and the first half of the profile-level-id. */
const PROFILES = [
  [0x42, 0b01001111, 0b01000000, CONSTRAINED_BASELINE],
  [0x4d, 0b10001111, 0b10000000, CONSTRAINED_BASELINE],
  [0x58, 0b11001111, 0b11000000, CONSTRAINED_BASELINE],
  [0x42, 0b01001111, 0b00000000, '4200'],
  [0x58, 0b11001111, 0b10000000, '4200'],
  [0x4d, 0b10101111, 0b00000000, '4d00'],
  [0x64, 0b11111111, 0b00000000, '6400'],
  [0x64, 0b11111111, 0b00001100, '640c'],
  [0xf4, 0b11111111, 0b00000000, 'f400'],
] as const;

const LEVELS = [10, 11, 12, 13, 20, 21, 22, 30, 31, 32, 40, 41, 42, 50, 51, 52];
/** Level 1b is between 1.0 and 1.1. It is encoded as 1.1 with an additional flag. */
const LEVEL_1B = 10.5;
const IDS_OF_LEVEL_1B: Record<string, string> = {
  [CONSTRAINED_BASELINE]: '42f00b',
  4200: '42100b',
  '4d00': '4d100b',
};

function parse(id: unknown) {
  if (typeof id !== 'string' || !/^[0-9a-f]{6}$/i.test(id)) return undefined;
  const [idc, iop, level] = [0, 2, 4].map((at) => Number.parseInt(id.slice(at, at + 2), 16)) as [
    number,
    number,
    number,
  ];
  const profile = PROFILES.find(
    ([profileIdc, mask, value]) => profileIdc === idc && (iop & mask) === value,
  )?.[3];
  if (!profile || !LEVELS.includes(level)) return undefined;
  return { profile, level: level === 11 && iop & 0b00010000 ? LEVEL_1B : level };
}

const idOf = (parameters: Parameters) => parameters['profile-level-id'];
const parseOrDefault = (parameters: Parameters) => parse(idOf(parameters) ?? '42e01f');

export function isSameProfile(a: Parameters, b: Parameters): boolean {
  const profile = parseOrDefault(a)?.profile;
  return profile !== undefined && profile === parseOrDefault(b)?.profile;
}

/** Returns the id for the SDP answer, or `undefined` if neither side has one. */
export function answerProfileLevelId(local: Parameters, remote: Parameters): string | undefined {
  if (!idOf(local) && !idOf(remote)) return undefined;
  const ours = parseOrDefault(local);
  const theirs = parseOrDefault(remote);
  if (!ours) throw new Error('invalid local_profile_level_id');
  if (!theirs) throw new Error('invalid remote_profile_level_id');
  const asymmetric = [local, remote].every((side) => Number(side['level-asymmetry-allowed']) === 1);
  const level = asymmetric ? ours.level : Math.min(ours.level, theirs.level);
  if (level === LEVEL_1B && IDS_OF_LEVEL_1B[ours.profile]) return IDS_OF_LEVEL_1B[ours.profile];
  return ours.profile + Math.floor(level).toString(16).padStart(2, '0');
}
