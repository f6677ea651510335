/** Example: 1000-0001 */
export const formatMeetingNumber = (confid = '') => confid.replace(/\d{4}(?=\d)/g, '$&-');

/** The theme of a meeting, or its number if it has none. */
export const themeOrNumber = ({ theme, confid = '' }: { theme?: string; confid?: string }) =>
  theme?.trim() ? theme : confid;
