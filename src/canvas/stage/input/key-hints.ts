import './key-hints.css';
import { html, render, type TemplateResult } from 'lit-html';
import { inSections, type Placed } from '../../../shell/list-sections';
import { mount } from '../stage';
import { type Box, boxBetween, sharedBox } from '../view/boxes';
import { isBelowEdges } from '../view/free-area';
import { clientToWorld } from '../view/view';

/** From the left. */
const SECTIONS = ['arranging', 'aligning', 'dragging', 'selecting', 'help'] as const;

/** A key that is worth knowing, with what it does in a few words. */
interface KeyHint extends Placed<(typeof SECTIONS)[number]> {
  /** Each as a `<kbd>`. */
  keys: TemplateResult;
  text: string;
}

const hints: KeyHint[] = [];
let strip: HTMLElement | undefined;

/** Adds a key to the strip at the canvas's edge. Pictures pass below it. */
export function registerKeyHint(hint: KeyHint): void {
  hints.push(hint);
  if (!strip) {
    strip = document.createElement('div');
    strip.className = 'key-hints';
    mount().after(strip);
  }
  render(
    inSections(SECTIONS, hints)
      .flat()
      .map(({ keys, text }) => html`<span>${keys}${text}</span>`),
    strip,
  );
}

/**
 * Cut off by one of these, the strip would say nothing: it is shown only while none lies over it, and while it hides nothing of
 * use in its part of the world.
 */
export function hintKeysBeside(elements: readonly Element[], isOfUse: (hidden: Box) => boolean): void {
  if (!strip) return;
  const own = strip.getBoundingClientRect();
  const isCovered = elements.some((element) => sharedBox(element.getBoundingClientRect(), own));
  const hidden = boxBetween(clientToWorld(own.left, own.top), clientToWorld(own.right, own.bottom));
  strip.classList.toggle('covered', isCovered || isBelowEdges(hidden) || isOfUse(hidden));
}
