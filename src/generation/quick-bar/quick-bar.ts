import './quick-bar.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { followMutations } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { say } from '../../canvas/stage/say';
import { seenRect } from '../../canvas/stage/scene/hand';
import { followSelection } from '../../canvas/stage/selection';
import { panelsWorld } from '../../canvas/stage/view/panels-world';
import { followView, shownView } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';
import { icon } from '../../shell/icons';
import { openLayer } from '../../shell/keys/layers';
import { isVariantNode } from '../variants/variant-node';
import { LEFT_ACTS, type QuickAct, RIGHT_ACTS } from './quick-acts';

/** The bar with all its buttons, and the least that it leaves free of a picture, in world units. */
const WIDTH = 284;
const MARGIN = 16;
/** The width of the bar where the corner with the result's own buttons stays free, too. */
const WITH_CORNER = 400;
/** It is never smaller than this, as a part of its size. */
const SMALLEST = 0.68;
const HEIGHT = 27;
/** How high it is at least on the screen, in pixels, as long as the picture is wide enough. */
const LEGIBLE = 20;
/** How high it is at most: from near by, it would cover what is looked at. */
const LARGEST = 36;

/** Between what stands on a picture and the picture's edges, in world units; a card with several results has those there. */
export const FROM_EDGE = 12;
const ABOVE_RESULTS = 84;

const bar = document.createElement('div');

/** The picture that the bar belongs to. */
let owner: CanvasNode | null = null;
/** Closes the open bar's groups again. */
let letGo: (() => void) | null = null;

/** At the foot of the one selected picture stands a button that unfolds what is done to pictures all the time. */
export function startQuickBar(): void {
  Object.assign(bar, { id: 'vd-media-quickbar', role: 'toolbar', ariaLabel: '图片快捷操作' });
  standOnPicture(bar, syncMediaQuickBar, placeBar);
  addEventListener(
    'pointerdown',
    ({ target }) => {
      if (!(target instanceof Node && bar.contains(target))) collapseMediaQuickBar();
    },
    { capture: true },
  );
}

/** Puts a control onto the canvas that belongs to the selected picture. `sync` shows what it says, `place` where it stands. */
export function standOnPicture(control: HTMLElement, sync: () => void, place: () => void): void {
  control.className = 'hidden';
  panelsWorld().append(control);
  // The canvas neither drags nor selects by it.
  for (const type of ['pointerdown', 'mousedown']) control.addEventListener(type, (event) => event.preventDefault());
  followSelection(sync);
  followMutations('overlays', sync);
  followView('frame', place);
  followView('preview', place);
}

/** How large the controls at a picture are, as a part of their size. Seen from far off they are larger, from near by smaller. */
export function fitOf(width: number): number {
  const room = (width - MARGIN) / WIDTH;
  const pixels = HEIGHT * shownView().scale;
  return Math.min(Math.max(SMALLEST, Math.min(1, room), Math.min(LEGIBLE / pixels, room)), LARGEST / pixels);
}

function syncMediaQuickBar(): void {
  const node = activeMediaNode();
  if (node !== owner) collapseMediaQuickBar();
  owner = node;
  bar.classList.toggle('hidden', !node);
  if (!node) return;
  const isOpen = letGo !== null;
  render(
    html`
      <div class="left">${isOpen ? LEFT_ACTS.map((act) => buttonOf(act, node)) : nothing}</div>
      <button type="button" title="变换" aria-label="变换" data-media-act="transform" aria-expanded=${isOpen} @click=${unfold}>
        ${icon('transform', 15)}
      </button>
      <div class="right">${isOpen ? RIGHT_ACTS.map((act) => buttonOf(act, node)) : nothing}</div>
    `,
    bar,
  );
  placeBar();
}

export function collapseMediaQuickBar(): void {
  if (!letGo) return;
  letGo();
  letGo = null;
  syncMediaQuickBar();
}

function unfold(): void {
  if (letGo) {
    collapseMediaQuickBar();
    return;
  }
  letGo = openLayer({ element: bar, kind: 'panel', close: collapseMediaQuickBar });
  syncMediaQuickBar();
}

function buttonOf(act: QuickAct, node: CanvasNode): TemplateResult {
  const tip = act.tip(node);
  return html`
    <button
      type="button"
      title=${tip}
      aria-label=${tip}
      aria-pressed=${act.isOn?.(node) ?? nothing}
      data-media-act=${act.key}
      @click=${(event: Event) => runMediaQuickAction(act, node, event)}
    >${icon(act.icon, 15)}</button>
  `;
}

async function runMediaQuickAction(act: QuickAct, node: CanvasNode, { currentTarget: button }: Event): Promise<void> {
  if (!(button instanceof HTMLButtonElement) || button.classList.contains('busy')) return;
  button.classList.add('busy');
  try {
    await act.run(node);
    if (act.isLast && owner === node) collapseMediaQuickBar();
  } catch (failure) {
    say(`图片操作失败：${failureText(failure)}`, true);
  } finally {
    button.classList.remove('busy');
  }
  syncMediaQuickBar();
}

function placeBar(): void {
  if (!owner) return;
  const { x, y, width, height } = seenRect(owner);
  const fit = fitOf(width);
  const inset = isVariantNode(owner) && owner.vdResults.length > 1 ? ABOVE_RESULTS : FROM_EDGE;
  const at = `translate(${x + width / 2}px, ${y + height - inset - HEIGHT * fit}px) scale(${fit})`;
  if (bar.style.transform !== at) bar.style.transform = at;
  bar.classList.toggle('wide', letGo !== null && fit * WITH_CORNER > width);
}
