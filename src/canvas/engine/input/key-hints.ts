import './key-hints.css';
import { html, render, type TemplateResult } from 'lit-html';
import { mount } from '../stage';
import { sharedBox } from '../view/boxes';

/** A key that is worth knowing, with what it does in a few words. */
interface KeyHint {
  /** Counted from the left. */
  place: number;
  /** Each as a `<kbd>`. */
  keys: TemplateResult;
  text: string;
}

const hints = new Map<number, KeyHint>();
let strip: HTMLElement | undefined;

/** Adds a key to the strip at the canvas's edge. Pictures pass below it. */
export function registerKeyHint(hint: KeyHint): void {
  hints.set(hint.place, hint);
  if (!strip) {
    strip = document.createElement('div');
    strip.className = 'key-hints';
    mount().after(strip);
  }
  const inOrder = [...hints.values()].sort((one, other) => one.place - other.place);
  render(
    inOrder.map(({ keys, text }) => html`<span>${keys}${text}</span>`),
    strip,
  );
}

/** Cut off by one of these, the strip would say nothing: it is shown only while none lies over it. */
export function hintKeysBeside(elements: readonly Element[]): void {
  if (!strip) return;
  const own = strip.getBoundingClientRect();
  strip.classList.toggle(
    'covered',
    elements.some((element) => sharedBox(element.getBoundingClientRect(), own)),
  );
}
