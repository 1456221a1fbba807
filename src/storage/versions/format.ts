const DAY_AND_MINUTE = { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' } as const;

/** The day and minute of a version: 03/05 09:07, and before them the year when it is another one. */
export function formatVersionTime(time: number): string {
  // A stored version without a time has 0.
  if (!(time > 0 && Number.isFinite(time))) return '--';
  const date = new Date(time);
  const isThisYear = date.getFullYear() === new Date().getFullYear();
  return date.toLocaleString('zh-CN', isThisYear ? DAY_AND_MINUTE : { year: 'numeric', ...DAY_AND_MINUTE });
}

/** The size of a file or folder in words. */
export function formatVersionBytes(bytes: number): string {
  const size = Math.max(bytes || 0, 0);
  if (size < 1024) return `${size} B`;
  if (size < 1024 ** 2) return `${(size / 1024).toFixed(size < 10 * 1024 ? 1 : 0)} KB`;
  return `${(size / 1024 ** 2).toFixed(2)} MB`;
}
