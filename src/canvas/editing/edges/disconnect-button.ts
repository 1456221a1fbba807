import './edges.css';
import { render } from 'lit-html';
import { icon } from '../../../shell/icons';
import type { EdgeHit } from '../../graph/edges/edges-on-canvas';
import { absRect, contains, stageBox } from '../../stage/view/boxes';
import { panelsWorld } from '../../stage/view/panels-world';
import { type Point, zoom } from '../../stage/view/view';

/** From the edge to the middle of the button, in pixels: the pointer reaches it from the edge, and can still press the edge. */
const BESIDE = 24;

/** How long the button waits for the pointer to come to it. */
const HIDE_AFTER = 220;

interface Offer {
  /** The button was pressed. */
  disconnect(): void;
  /** The pointer has left both the edge and the button. */
  ended(): void;
}

let button: HTMLButtonElement | undefined;
let offer: Offer | undefined;
let timer: number | undefined;

/** Shows the one button for all edges, beside the edge at the pointer. */
export function offerToDisconnect(hit: EdgeHit, made: Offer): void {
  button ??= newButton();
  stay();
  offer = made;
  const { x, y } = besideEdge(hit);
  Object.assign(button.style, { left: `${x}px`, top: `${y}px`, scale: `${1 / zoom()}` });
  button.classList.remove('hidden');
}

/** The pointer has left the edge; it may be on its way to the button. */
export function withdrawSoon(): void {
  timer ??= window.setTimeout(() => {
    stay();
    if (!button?.matches(':hover')) withdraw();
  }, HIDE_AFTER);
}

export function withdraw(): void {
  stay();
  button?.classList.add('hidden');
  const ended = offer;
  offer = undefined;
  ended?.ended();
}

function stay(): void {
  clearTimeout(timer);
  timer = undefined;
}

function newButton(): HTMLButtonElement {
  const made = document.createElement('button');
  const title = '断开这条连线';
  Object.assign(made, { id: 'edge-disconnect-btn', type: 'button', tabIndex: -1, title, ariaLabel: title });
  render(icon('close', 12), made);
  // A button that has been clicked would keep the focus unseen.
  made.addEventListener('mousedown', (event) => event.preventDefault());
  made.addEventListener('pointerleave', withdrawSoon);
  made.addEventListener('click', () => {
    offer?.disconnect();
    withdraw();
  });
  panelsWorld().append(made);
  return made;
}

/** Above the edge where it runs level, else to its right, unless that is outside of the canvas. */
function besideEdge({ x, y, direction }: EdgeHit): Point {
  const length = Math.hypot(direction.x, direction.y) || 1;
  const isDown = direction.x < 0 || (direction.x === 0 && direction.y < 0);
  const away = ((isDown ? -1 : 1) * BESIDE) / length / zoom();
  const above = { x: x + direction.y * away, y: y - direction.x * away };
  const isSeen = contains(absRect(stageBox()), above);
  return isSeen ? above : { x: 2 * x - above.x, y: 2 * y - above.y };
}
