/**
 * Does nothing: both arguments are ignored and no page opens.
 */
export const openWebPage = (_address: string, _title: string) => {};
