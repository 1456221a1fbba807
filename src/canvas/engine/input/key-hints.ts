import './key-hints.css';
import { html, render, type TemplateResult } from 'lit-html';
import { mount } from '../stage';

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
