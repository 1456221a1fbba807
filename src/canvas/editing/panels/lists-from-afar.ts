import { zoom } from '../../stage/view/view';
import type { OpenPanel } from './open-panels';

/** From farther away, a list can neither be read nor hit. */
const AFAR = 0.25;

const STAND_IN = 'list-stand-in';

let isAfar = false;

/**
 * Browsers lay out and paint whatever is around a list anew each time that it moves, and an overview has hundreds of them.
 * From afar, plain text of the same size stands in for each.
 */
export function showListsByDistance(panels: readonly OpenPanel[]): void {
  if (isAfar === zoom() < AFAR) return;
  isAfar = !isAfar;
  if (isAfar) putStandIns(panels);
  else for (const panel of panels) bringListsBack(panel);
}

/** Puts them in, where the view is afar; their lists are measured all at once. */
export function putStandIns(panels: readonly OpenPanel[]): void {
  if (!isAfar) return;
  const lists = panels.flatMap(({ element }) => [...element.querySelectorAll<HTMLSelectElement>('select.field')]);
  const unused = lists.filter((list) => list !== document.activeElement);
  const sizes = unused.map(({ offsetWidth, offsetHeight }) => ({ width: offsetWidth, height: offsetHeight }));
  for (const [place, { width, height }] of sizes.entries()) {
    const list = unused[place];
    if (!list) continue;
    const standIn = document.createElement('span');
    standIn.className = `field ${STAND_IN} ${list.disabled ? 'locked' : ''}`;
    Object.assign(standIn.style, { width: `${width}px`, height: `${height}px` });
    const caret = document.createElement('i');
    caret.className = 'caret';
    const words = [...(list.querySelector('button')?.childNodes ?? [])].map((part) => part.cloneNode(true));
    standIn.append(...words, caret);
    list.after(standIn);
    list.style.display = 'none';
  }
}

/** Before a panel is drawn anew or used, it has its own lists. */
export function bringListsBack({ element }: OpenPanel): void {
  for (const standIn of element.querySelectorAll(`.${STAND_IN}`)) {
    const list = standIn.previousElementSibling;
    if (list instanceof HTMLSelectElement) list.style.display = '';
    standIn.remove();
  }
}
