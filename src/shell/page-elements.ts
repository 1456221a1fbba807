/** The page element with this id; null when there is none. */
export function $(id: string): HTMLElement | null {
  return document.getElementById(id);
}

/** The element with this id where the page must have one of this kind: `part('in-email', HTMLInputElement)`. */
export function part<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind {
  const element = $(id);
  if (element instanceof kind) return element;
  throw new Error(`The page has no ${kind.name} with the id "${id}"`);
}

/** Elements are shown and hidden through the class `hidden` only, which beats every other display style. */
export function show(id: string): void {
  part(id, HTMLElement).classList.remove('hidden');
}

export function hide(id: string): void {
  part(id, HTMLElement).classList.add('hidden');
}

export function isShown(id: string): boolean {
  const element = $(id);
  return element !== null && !element.classList.contains('hidden');
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** A value's text, safe inside markup. Templates of lit-html do this by themselves. */
export function esc(value: unknown): string {
  return String(value).replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);
}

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

function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}
