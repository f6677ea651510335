/** A meeting's number as people read it: whole, and in groups of four. */
export const formatMeetingNumber = (confid = '') => confid.replace(/\d{4}(?=\d)/g, '$&-');

/** What a meeting is called: without a theme by its number. */
export const themeOrNumber = ({ theme, confid = '' }: { theme?: string; confid?: string }) =>
  theme?.trim() ? theme : confid;
