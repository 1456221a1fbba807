import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { guarded } from '../guarded';
import { type IconName, svg } from '../icons';
import { part } from '../page-elements';
import { walkWithArrows } from './walk-with-arrows';

/** A button of the tool rail. */
export interface RailButton {
  id: string;
  /** Its element id, where something looks for one. */
  elementId?: string;
  /**
   * Where it stands, counted from the rail's start. Every ten places are a group, and a line parts the groups:
   * asset library 10 · import 20 · arrange 30 · versions 40, fit 41 · theme 50.
   */
  place: number;
  /** What it does, and its keys when it has any: "适应视图 · Shift+F". */
  tip: string;
  icon: IconName;
  /** The keys as assistive technology wants them: `Control+O`. Pressing them is a command's business. */
  keys?: string;
  /** For a button that switches something on and off: whether it is on. */
  pressed?: boolean;
  /** A failure, thrown or awaited, is told to the user. */
  run(): unknown;
}

const buttons = new Map<string, RailButton>();
let rail: HTMLElement | undefined;

/** Puts a button on the rail, in place of an earlier one with the same id. */
export function registerRailButton(button: RailButton): void {
  buttons.set(button.id, button);
  drawRail();
}

export function startRail(): void {
  rail = part('vd-rail', HTMLElement);
  walkWithArrows(rail);
  drawRail();
}

function drawRail(): void {
  if (!rail) return;
  const inOrder = [...buttons.values()].sort((a, b) => a.place - b.place);
  const groups = [...new Set(inOrder.map(group))].map((each) => inOrder.filter((button) => group(button) === each));
  render(
    groups.map((members) => html`<div role="group">${repeat(members, ({ id }) => id, railButton)}</div>`),
    rail,
  );
}

function group({ place }: RailButton): number {
  return Math.floor(place / 10);
}

function railButton({ id, elementId, tip, icon, keys, pressed, run }: RailButton): TemplateResult {
  return html`<button
    id=${elementId ?? nothing}
    class="icon-button"
    type="button"
    data-rail=${id}
    data-tip=${tip}
    aria-label=${tip}
    aria-keyshortcuts=${keys ?? nothing}
    aria-pressed=${pressed ?? nothing}
    .innerHTML=${svg(icon, 19)}
    @click=${(event: MouseEvent) => {
      letGoAfterMouse(event);
      void guarded(run);
    }}
  ></button>`;
}

/** After a click the button would keep the focus unseen, and Space would press it instead of panning the canvas. */
function letGoAfterMouse({ detail, currentTarget }: MouseEvent): void {
  if (detail > 0 && currentTarget instanceof HTMLElement) currentTarget.blur();
}
