import { html, nothing, render, type TemplateResult } from 'lit-html';
import { svg } from '../icons';
import { letGoAfterMouse } from '../keys/after-mouse';
import { type Command, command, followCommands, runCommand } from '../keys/commands';
import { ariaKeys, tipOf } from '../keys/key-text';
import { walkWithArrows } from '../keys/walk-with-arrows';
import { part } from '../page-elements';
import { repeat } from '../repeat';

/** A button of the tool rail. All that it says and does is its command's. */
interface RailButton {
  command: string;
  /** Its element id, where something looks for one. */
  elementId?: string;
  /**
   * Where it stands, counted from the rail's start. Every ten places are a group, and a line parts the groups:
   * asset library 10, recipe 11 · import 20 · arrange 30 · versions 40, fit 41 · theme 50.
   */
  place: number;
}

type ShownButton = RailButton & { shown: Command };

const buttons = new Map<string, RailButton>();
let rail: HTMLElement | undefined;

/** Puts a command on the rail. */
export function registerRailButton(button: RailButton): void {
  buttons.set(button.command, button);
  drawRail();
}

export function startRail(): void {
  rail = part('vd-rail', HTMLElement);
  walkWithArrows(rail);
  letGoAfterMouse(rail);
  followCommands(drawRail);
  drawRail();
}

function drawRail(): void {
  if (!rail) return;
  const inOrder = [...buttons.values()]
    .sort((a, b) => a.place - b.place)
    .flatMap((button): ShownButton[] => {
      const shown = command(button.command);
      return shown ? [{ ...button, shown }] : [];
    });
  const groups = [...new Set(inOrder.map(group))].map((each) => inOrder.filter((button) => group(button) === each));
  render(
    groups.map((members) => html`<div role="group">${repeat(members, ({ shown }) => shown.id, railButton)}</div>`),
    rail,
  );
}

function group({ place }: RailButton): number {
  return Math.floor(place / 10);
}

function railButton({ elementId, shown }: ShownButton): TemplateResult {
  const { id, icon = 'info', isOn } = shown;
  return html`<button
    id=${elementId ?? nothing}
    class="icon-button"
    type="button"
    data-rail=${id}
    data-tip=${tipOf(shown)}
    aria-label=${tipOf(shown)}
    aria-keyshortcuts=${ariaKeys(shown) ?? nothing}
    aria-pressed=${isOn?.() ?? nothing}
    .innerHTML=${svg(icon, 19)}
    @click=${() => runCommand(id)}
  ></button>`;
}
