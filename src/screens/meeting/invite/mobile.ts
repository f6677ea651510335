import { withoutCountry } from '../../../ui/fields/mask';

/** A number as it is dialled; of a foreign one the sign of its country stays, and nobody dials that. */
export const dialled = (typed: string) => withoutCountry(typed).replace(/[\s\-()]/g, '');

export const isMobile = (number: string) => /^1\d{10}$/.test(number);
