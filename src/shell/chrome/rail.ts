/*
 * Draws the tool rail from two sources: the buttons registered here, which say only which command
 * goes in which section, and the commands themselves, which give label, icon, keys and state.
 * Buttons may be registered before or after `startRail`; until then they are just kept. Every
 * registration and every change that `followCommands` reports draws the whole rail again.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { svg } from '../icons';
import { letGoAfterMouse } from '../keys/after-mouse';
import { type Command, command, followCommands, runCommand } from '../keys/commands';
import { ariaKeys, tipOf } from '../keys/key-text';
import { walkWithArrows } from '../keys/walk-with-arrows';
import { inSections, type Placed } from '../list-sections';
import { part } from '../page-elements';
import { repeat } from '../repeat';

/** From the rail's start; a line parts them. */
const SECTIONS = ['drawers', 'import', 'arrange', 'view', 'theme'] as const;

/** A button of the tool rail. All that it says and does is its command's. */
interface RailButton extends Placed<(typeof SECTIONS)[number]> {
  command: string;
  /** Its element id, where something looks for one. */
  elementId?: string;
}

type ShownButton = RailButton & { shown: Command };

/**
 * Keyed by command: registering one again replaces its button and keeps its place in the order.
 */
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
  const groups = inSections(SECTIONS, [...buttons.values()]).map((section) =>
    section.flatMap((button): ShownButton[] => {
      // A button whose command is not registered yet is left out, and appears with a later
      // drawing.
      const shown = command(button.command);
      return shown ? [{ ...button, shown }] : [];
    }),
  );
  // Sections without a button to show get no group. Keying by command id ties each element to its
  // command when buttons are added in between.
  render(
    groups
      .filter(({ length }) => length > 0)
      .map((members) => html`<div role="group">${repeat(members, ({ shown }) => shown.id, railButton)}</div>`),
    rail,
  );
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
