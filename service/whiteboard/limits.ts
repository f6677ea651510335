/** The maximum number of points of a drawing. With many thousand points, it would block every board for seconds. */
export const MAX_POINTS = 1000;
/** The maximum length of a message between boards, in characters. */
export const MAX_MESSAGE_LENGTH = 100_000;
