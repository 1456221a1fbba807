/** A time as its local calendar date: 2026/03/05. */
export function fmtDate(time: number): string {
  const date = new Date(time);
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('/');
}

/** A time as the clock shows it: 09:05. */
export function fmtTime(time: number): string {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(':');
}

/** The parts of a line that say something: `客厅 · 4000×3000`. */
export function joined(...parts: (string | number | false | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}

/** The number by which the user knows one of several, from its place: 01 for the first. */
export function placeNumber(place: number): string {
  return twoDigits(place + 1);
}

function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}
