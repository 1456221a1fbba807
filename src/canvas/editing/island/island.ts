import './island.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { clamp } from '../../../contract/numbers';
import { icon } from '../../../shell/icons';
import { type Command, runCommand } from '../../../shell/keys/commands';
import { ariaKeys, tipOf } from '../../../shell/keys/key-text';
import { walkWithArrows } from '../../../shell/keys/walk-with-arrows';
import { repeat } from '../../../shell/repeat';
import { followMutations } from '../../stage/after-mutation';
import { placeCtx } from '../../stage/menu/menu';
import { commandEntry } from '../../stage/menu/menu-offers';
import { projectScope } from '../../stage/project-scope';
import { seenRect } from '../../stage/scene/hand';
import { followSelection, selection } from '../../stage/selection';
import { transformer, wrap } from '../../stage/stage';
import { type Box, sharedBox } from '../../stage/view/boxes';
import { freeArea } from '../../stage/view/free-area';
import { followView, shownView } from '../../stage/view/view';
import { isComparableNode } from '../selection/selection';
import { islandActs } from './island-acts';

/** Between the island and what it belongs to, and between it and the edges of its room. */
const GAP = 10;
const MARGIN = 8;

let island: HTMLElement | undefined;
/** The island's size; none while nothing is to be done. */
let size: { width: number; height: number } | null = null;
/** The frame in which it will be drawn. */
let frame = 0;
/** Where it can be pressed: nothing floats over this part of the canvas. */
let room: Box = { x: 0, y: 0, width: 0, height: 0 };

/** Above the selected pictures floats what can be done with them. It is as large at every zoom. */
export function showIsland(): void {
  island = document.createElement('div');
  Object.assign(island, { id: 'island', className: 'hidden', role: 'toolbar', ariaLabel: '图片工具' });
  wrap().append(island);
  walkWithArrows(island);
  island.addEventListener('pointerover', moveDisc);
  island.addEventListener('pointerleave', moveDisc);
  followSelection(drawSoon);
  followMutations('overlays', drawSoon);
  followView('preview', placeIsland);
  followView('frame', placeIsland);
  followView('settled', measureRoom);
  transformer().on('transformstart transformend', placeIsland);
}

/** A double click selects twice, and others change the page after a selection, too: all that is drawn and laid out once. */
function drawSoon(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(() => {
    draw();
    measure();
  });
}

function draw(): void {
  if (!island) return;
  const selected = selection();
  const isForPictures = projectScope() !== null && selected.length > 0 && selected.every(isComparableNode);
  const { shown, more } = isForPictures ? islandActs() : { shown: [], more: [] };
  render(
    html`
      <span class="island-hover-disc"></span>
      ${repeat(shown, ({ id }) => id, actButton)}
      ${more.length > 0 ? moreButton(more) : nothing}
    `,
    island,
  );
  island.classList.toggle('hidden', shown.length + more.length === 0);
}

function measure(): void {
  const { offsetWidth: width = 0, offsetHeight: height = 0 } = island ?? {};
  size = width ? { width, height } : null;
  measureRoom();
}

function measureRoom(): void {
  if (!size) return;
  room = freeArea();
  placeIsland();
}

/** Above the first selected node, but always within its room. Whoever scales the nodes looks at their corners. */
function placeIsland(): void {
  const [first] = selection();
  if (!island || !size || !first) return;
  const { x, y, scale } = shownView();
  const box = seenRect(first);
  const within = (wanted: number, least: number, most: number) =>
    Math.round(clamp(wanted, least + MARGIN, most - MARGIN));
  const middle = x + (box.x + box.width / 2) * scale;
  const left = within(middle - size.width / 2, room.x, room.x + room.width - size.width);
  const above = y + box.y * scale - size.height - GAP;
  const below = y + (box.y + box.height) * scale + GAP;
  // On the picture itself only where that leaves no room on either side.
  const isBelow = above < room.y + MARGIN && below + size.height + MARGIN <= room.y + room.height;
  const top = within(isBelow ? below : above, room.y, room.y + room.height - size.height);
  island.style.transform = `translate(${left}px, ${top}px)`;
  island.style.visibility = transformer().isTransforming() || !isSelectionSeen() ? 'hidden' : '';
}

/** Whoever has moved on to another part of the canvas looks at nothing that these buttons would change. */
function isSelectionSeen(): boolean {
  const { x, y, scale } = shownView();
  const seen = {
    x: (room.x - x) / scale,
    y: (room.y - y) / scale,
    width: room.width / scale,
    height: room.height / scale,
  };
  return selection().some((node) => sharedBox(seenRect(node), seen));
}

function actButton(act: Command): TemplateResult {
  const { id, icon: glyph = 'info', isOn } = act;
  return html`<button
    type="button"
    data-act=${id}
    data-tip=${tipOf(act)}
    aria-label=${act.label}
    aria-keyshortcuts=${ariaKeys(act) ?? nothing}
    aria-pressed=${isOn?.() ?? nothing}
    @mousedown=${keepFocus}
    @click=${() => runCommand(id)}
  >${icon(glyph, 17)}</button>`;
}

function moreButton(more: readonly Command[]): TemplateResult {
  const open = ({ currentTarget, detail }: MouseEvent) => {
    if (!(currentTarget instanceof HTMLElement)) return;
    const { left, bottom } = currentTarget.getBoundingClientRect();
    const entries = more.map(({ id }) => commandEntry(id));
    placeCtx(left, bottom + GAP, entries, { byKey: detail === 0, opener: currentTarget });
  };
  return html`<button
    id="island-more-btn"
    type="button"
    data-tip="更多"
    aria-label="更多"
    aria-haspopup="menu"
    @mousedown=${keepFocus}
    @click=${open}
  >${icon('more', 17)}</button>`;
}

/** After a click the button would keep the focus unseen, and Space would press it instead of panning the canvas. */
function keepFocus(event: MouseEvent): void {
  event.preventDefault();
}

/** The disc lies behind the button under the pointer, and glides to the next. */
function moveDisc({ type, target }: PointerEvent): void {
  const disc = island?.querySelector<HTMLElement>('.island-hover-disc');
  const button = type === 'pointerover' && target instanceof Element ? target.closest('button') : null;
  if (!disc) return;
  disc.style.opacity = button ? '1' : '0';
  if (button) disc.style.left = `${button.offsetLeft}px`;
}
