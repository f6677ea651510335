export const USUAL_RANGE = '全体参会人';
/** Whom a roll call asks, in the order of `SignInRange`. */
export const RANGES: readonly string[] = [USUAL_RANGE, '全体观众', '全体参会人和观众'];
