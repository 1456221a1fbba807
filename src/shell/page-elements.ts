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
