const UNITS = ['KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** A whole number of kilobytes in the largest unit of which there is one. */
export function formatBytesForAndroid(kilobytes: number): string {
  if (kilobytes < 1) return '0 KB';
  const unit = Math.floor((String(Math.floor(kilobytes)).length - 1) / 3);
  return `${Math.round(kilobytes / 1000 ** unit)} ${UNITS[unit]}`;
}
