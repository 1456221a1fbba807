import { zoom } from '../../stage/view/view';
import type { OpenPanel } from './open-panels';

/** From farther away, a list can neither be read nor hit. */
const AFAR = 0.25;

const STAND_IN = 'list-stand-in';

/** What is cut off at its edge, should it hold more than it has room for. */
const CUT_OFF = '.control-name, small, .picture:not(:has(img))';

let isAfar = false;

/**
 * Browsers lay out and paint whatever is around a list anew each time that it moves, and whatever is cut off is a layer of its
 * own for them: an overview has thousands. From afar, plain text of the same size stands in for each list, and only what
 * really has too little room is cut off.
 */
export function showByDistance(panels: readonly OpenPanel[]): void {
  if (isAfar === zoom() < AFAR) return;
  isAfar = !isAfar;
  if (isAfar) simplifyFromAfar(panels);
  else for (const panel of panels) bringDetailsBack(panel);
}

/** Does so where the view is afar. All of them are measured at once. */
export function simplifyFromAfar(panels: readonly OpenPanel[]): void {
  if (!isAfar) return;
  const lists = panels.flatMap(({ element }) => [...element.querySelectorAll<HTMLSelectElement>('select.field')]);
  const unused = lists.filter((list) => list !== document.activeElement);
  const sizes = unused.map(({ offsetWidth, offsetHeight }) => ({ width: offsetWidth, height: offsetHeight }));
  const texts = unused.map((list) => list.querySelector('button > span'));
  const isCutOff = texts.map((text) => !!text && !hasRoom(text));
  const whole = panels.flatMap(({ element }) => [...element.querySelectorAll<HTMLElement>(CUT_OFF)].filter(hasRoom));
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
    if (!isCutOff[place]) whole.push(standIn);
  }
  for (const element of whole) element.dataset.whole = '';
}

function hasRoom(element: Element): boolean {
  return element.scrollWidth <= element.clientWidth && element.scrollHeight <= element.clientHeight;
}

/** Before a panel is drawn anew or used, it has its own lists. */
export function bringDetailsBack({ element }: OpenPanel): void {
  for (const standIn of element.querySelectorAll(`.${STAND_IN}`)) {
    const list = standIn.previousElementSibling;
    if (list instanceof HTMLSelectElement) list.style.display = '';
    standIn.remove();
  }
  for (const whole of element.querySelectorAll<HTMLElement>('[data-whole]')) delete whole.dataset.whole;
}
