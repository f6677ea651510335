/** Longer lines go on as the next drawing: one of many thousand points would keep every board busy for seconds. */
export const MOST_POINTS = 1000;
/** Of what one board tells others at a time, in characters. */
export const LONGEST_MESSAGE = 100_000;
