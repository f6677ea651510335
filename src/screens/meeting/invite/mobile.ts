import { withoutCountry } from '../../../ui/fields/mask';

/** Removes separators and the Chinese country code. A foreign number keeps its "+", and is rejected by `isMobile`. */
export const toDialString = (typed: string) => withoutCountry(typed).replace(/[\s\-()]/g, '');

export const isMobile = (number: string) => /^1\d{10}$/.test(number);
