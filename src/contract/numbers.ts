/** The number between two others that comes nearest to a value; `least` where `most` is smaller. */
export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
