const twoDigits = (number: number) => String(number).padStart(2, '0');

/** For how long groups have talked; both times are in seconds since 1970, and the device's clock may be behind. */
export function discussionTime(since: number | undefined, now: number): string {
  if (!since) return '已进行 --分--秒';
  const seconds = Math.max(0, Math.floor(now - since));
  const hours = Math.floor(seconds / 3600);
  const rest = `${twoDigits(Math.floor(seconds / 60) % 60)}分${twoDigits(seconds % 60)}秒`;
  return `已进行 ${hours ? `${twoDigits(hours)}小时` : ''}${rest}`;
}
