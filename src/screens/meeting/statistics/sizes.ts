const UNITS = ['KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** Formats kilobytes as a whole number of the largest fitting unit. 1 MB is 1000 KB. */
export function formatBytesForAndroid(kilobytes: number): string {
  if (kilobytes < 1) return '0 KB';
  const unit = Math.floor((String(Math.floor(kilobytes)).length - 1) / 3);
  return `${Math.round(kilobytes / 1000 ** unit)} ${UNITS[unit]}`;
}
