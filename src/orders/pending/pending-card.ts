import './pending.css';
import type { Box } from '../../canvas/stage/view/boxes';
import { panelsWorld } from '../../canvas/stage/view/panels-world';
import { type Point, rafSync, shownView } from '../../canvas/stage/view/view';

/** Where a result will be, as a card that can be dragged to another place. */
interface PendingCard {
  box(): Box;
  /** `isActive`: somebody works on it. */
  show(words: string, isActive: boolean): void;
  remove(): void;
}

export function openPendingCard(at: Box): PendingCard {
  const element = document.createElement('div');
  const words = document.createElement('p');
  const box = { ...at };
  element.className = 'pending-visual';
  element.append(words);
  Object.assign(element.style, { width: `${box.width}px`, height: `${box.height}px` });
  const place = () => {
    element.style.transform = `translate(${box.x}px, ${box.y}px)`;
  };
  place();
  followDrag(element, (by) => {
    box.x += by.x;
    box.y += by.y;
    place();
    // What follows the cards follows this one, too.
    rafSync();
  });
  panelsWorld().append(element);
  return {
    box: () => ({ ...box }),
    show(text, isActive) {
      words.textContent = text;
      element.classList.toggle('active', isActive);
    },
    remove: () => element.remove(),
  };
}

/** Tells how far the pointer has dragged an element since the last time, in world units. */
function followDrag(element: HTMLElement, drag: (by: Point) => void): void {
  element.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    const ending = new AbortController();
    // Whatever the pointer comes over, the drag goes on.
    const listening = { capture: true, signal: ending.signal };
    let last = { x: press.clientX, y: press.clientY };
    const follow = ({ clientX: x, clientY: y, buttons }: PointerEvent) => {
      if (!(buttons & 1)) ending.abort();
      const { scale } = shownView();
      drag({ x: (x - last.x) / scale, y: (y - last.y) / scale });
      last = { x, y };
    };
    addEventListener('pointermove', follow, listening);
    for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => ending.abort(), listening);
  });
}
