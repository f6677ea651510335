/** A meeting's number as people read it: whole, and in groups of four. */
export const groupedMeetingNumber = (confid = '') => confid.replace(/\d{4}(?=\d)/g, '$&-');
