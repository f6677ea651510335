export const DEFAULT_RANGE = '全体参会人';
/** Who takes part in a roll call, in the order of `SignInRange`. */
export const RANGES: readonly string[] = [DEFAULT_RANGE, '全体观众', '全体参会人和观众'];
