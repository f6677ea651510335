import { findInvitation } from './invitation';

/** 8 to 11 digits, also in groups as in 1000-0001 or 1000 0001 234. */
const NUMBER = /(?:^|\D)(\d{4}([- ]?)\d{4}(?:\2\d{1,3})?)(?![\d:/])/;

/**
 * Returns the part of a typed or pasted text that has the meeting number. In an invitation, that is the number of its link,
 * or else the first one after 会议号.
 */
export function meetingNumberIn(text: string): string {
  if (!/\p{L}/u.test(text)) return text;
  return findInvitation(text)?.confid ?? NUMBER.exec(text.slice(text.indexOf('会议号') + 1))?.[1] ?? text;
}

/** Example: 1000-0001 */
export const formatMeetingNumber = (confid = '') => confid.replace(/\d{4}(?=\d)/g, '$&-');

/** The theme of a meeting, or its number if it has none. */
export const themeOrNumber = ({ theme, confid = '' }: { theme?: string; confid?: string }) =>
  theme?.trim() ? theme : confid;
